import { expect, test } from 'vitest'
import { activeSpan, agreed, usualReminderSlot } from './habit-rules.ts'

test('a choice is a habit when the last three were the same', () => {
  expect(agreed(['standup', 'standup'])).toBeUndefined()
  expect(agreed(['general', 'standup', 'standup', 'standup'])).toBe('standup')
  expect(agreed(['standup', 'standup', 'general'])).toBeUndefined()
})

test.each([
  ['there are too few', [540, 545], undefined],
  ['most are at nine', [540, 545, 550, 900], { minute: 540, count: 3, of: 4 }],
  ['all are at different times', [480, 600, 720, 840, 960], undefined],
  [
    'less than a third agree',
    [540, 540, 540, ...[0, 60, 120, 180, 240, 300, 360, 420, 660].map((m) => m + 5)],
    undefined,
  ],
  ['they are around midnight', [1430, 5, 1439], { minute: 0, count: 3, of: 3 }],
  [
    'the latest twenty differ from earlier ones',
    [...Array(9).fill(60), ...Array(20).fill(600)],
    { minute: 600, count: 20, of: 20 },
  ],
])('the usual time of reminders when %s', (_, minutes, slot) => {
  expect(usualReminderSlot(minutes)).toEqual(slot)
})

test('the active hours leave out rare activity, and need enough of it to be known', () => {
  const hours = (counts: Record<number, number>) => Array.from({ length: 24 }, (_, hour) => counts[hour] ?? 0)
  expect(activeSpan(hours({ 10: 5 }))).toBeUndefined()
  const workday = Object.fromEntries([9, 10, 11, 12, 13, 14, 15, 16, 17, 18].map((hour) => [hour, 10]))
  expect(activeSpan(hours({ ...workday, 2: 1 }))).toEqual({ from: 10, to: 19, samples: 101 })
  expect(activeSpan(hours({ 22: 30, 23: 30, 0: 30 }))).toEqual({ from: 22, to: 1, samples: 90 })
})
