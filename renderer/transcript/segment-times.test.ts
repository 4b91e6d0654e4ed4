/*
 * Checks that a line's offset is added to the meeting's start, and that an unusable start gives an
 * empty text.
 */
import { expect, test } from 'vitest'
import { segmentClockTime } from './segment-times.ts'

/**
 * Month 9 is October, in local time.
 */
const START = new Date(2026, 9, 5, 13, 58, 30).toISOString()

// 13:58:30 plus 1:30 is exactly 14:00.
test.each([
  [START, '0:05 – 0:09', '13:58'],
  [START, '01:30 – 01:42', '14:00'],
  [START, '1:02:03 – 1:02:09', '15:00'],
  [START, undefined, '13:58'],
  [undefined, '0:05 – 0:09', ''],
  ['soon', '0:05 – 0:09', ''],
])('in a meeting that began at %s, a line of %s shows "%s"', (startedAt, time, shown) => {
  expect(segmentClockTime(startedAt, time)).toBe(shown)
})
