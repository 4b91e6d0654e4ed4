/*
 * Checks that the source string of a meeting survives being written, read and written again, that
 * other strings name no meeting, and how a source is worded for the user in both languages.
 */
import { expect, test } from 'vitest'
import { aboutFromSource, meetingOfSource, meetingSource } from './memory-source.ts'

// An id is written only behind a date, so the last row drops "ab12".
test.each([
  ['Weekly  sync · design', undefined, undefined, 'meeting: Weekly sync · design'],
  ['产品定位方向讨论', '2026-11-03', 'ab12', 'meeting: 产品定位方向讨论 · 2026-11-03 · ab12'],
  ['A'.repeat(70), '2026-11-03', undefined, `meeting: ${'A'.repeat(60)} · 2026-11-03`],
  [' ', undefined, 'ab12', 'meeting: Untitled'],
])('the source that names the meeting %j can be read again', (title, date, id, source) => {
  expect(meetingSource(title, date, id)).toBe(source)
  const read = meetingOfSource(source)!
  expect(meetingSource(read.title, read.date, read.id)).toBe(source)
})

test('other sources name no meeting', () => {
  expect([meetingOfSource('chat'), meetingOfSource('meeting: ')]).toEqual([null, null])
})

// "constructor" would hit an inherited member if the phrases were a plain object; in a Map it
// finds nothing and is worded as a title. Titles are cut from 41 characters on.
test.each([
  ['CHAT ', 'you told me', '你告诉我的'],
  ['', '', ''],
  ['constructor', 'from the meeting "constructor"', '来自会议「constructor」'],
  [
    'meeting: Pricing review · 2026-11-03 · abc-1',
    'from the meeting "Pricing review"',
    '来自会议「Pricing review」',
  ],
  [
    `meeting: ${'长'.repeat(41)}`,
    `from the meeting "${'长'.repeat(40)}…"`,
    `来自会议「${'长'.repeat(40)}…」`,
  ],
])('the user reads the source %j as "%s"', (source, english, chinese) => {
  expect([aboutFromSource(source), aboutFromSource(source, 'zh')]).toEqual([english, chinese])
})
