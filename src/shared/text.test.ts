import { expect, test } from 'vitest'
import { clip, eventLocalDate, mentionsName, seriesKey } from './text.ts'

test('a Latin name is only found as a whole word, a Chinese name also inside a sentence without blanks', () => {
  const mentions = [
    ['ask Atlas about it', 'atlas', true],
    ['atlases are due', 'Atlas', false],
    ['(c++)', 'C++', true],
    ['昨天王小明说', '小明', true],
    ['José arrives'.normalize('NFD'), 'josé', true],
    ['Jose\u0301', 'Jose', false],
    ["O'Neil", 'O’Neil', true],
    ['أرسل الخطة لمحمد', 'محمد', true],
    ['a plan', 'a', false],
    ['anything', '  ', false],
  ] as const
  for (const [text, name, expected] of mentions)
    expect([text, name, mentionsName(text, name)]).toEqual([text, name, expected])
})

test('an all-day event stays on its day west of Greenwich', () => {
  const zone = process.env.TZ
  process.env.TZ = 'America/Los_Angeles'
  try {
    const start = eventLocalDate(' 2026-10-09 ')!
    expect([start.getDate(), start.getHours()]).toEqual([9, 0])
    expect(eventLocalDate('2026-10-09T10:00:00Z')?.getHours()).toBe(3)
    expect(eventLocalDate('soon')).toBeNull()
  } finally {
    process.env.TZ = zone
  }
})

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
