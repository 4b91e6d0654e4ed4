import { expect, test } from 'vitest'
import { clip, seriesKey } from './text.ts'

test('a text of exactly the allowed length is not clipped', () => {
  expect([clip('abcdef', 4), clip('abc', 3)]).toEqual(['abc…', 'abc'])
})

test('all meetings of a series have the same key', () => {
  const titles = {
    'Design sync (week 3)': 'design sync',
    'Design Sync [moved] – Week 12': 'design sync',
    'Standup #42': 'standup',
    'Standup 2026-10-09': 'standup',
    'Standup 10/9': 'standup',
    '周会 第5次': '周会',
    'Q3 review': 'q3 review',
  }
  for (const [title, key] of Object.entries(titles)) expect([title, seriesKey(title)]).toEqual([title, key])
})
