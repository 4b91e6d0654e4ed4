/*
 * Checks the clock time of a transcript line and the running time of a meeting, both counted from
 * one fixed start.
 */
import { expect, test } from 'vitest'
import { elapsedTime, segmentClockTime } from './clock.ts'

const START = '2026-10-05T09:00:00Z'

// A place that can't be read counts as the start itself. 1:02:03 is 3723 s, which leads from 09:00
// to 10:02.
test.each([
  ['00:05 – 00:09', '09:00'],
  ['1:02:03 – 1:02:09', '10:02'],
  ['02:30-02:40', '09:02'],
  [undefined, '09:00'],
  ['soon', '09:00'],
  ['1:x', '09:00'],
])('a line at %s was said at %s', (place, time) => expect(segmentClockTime(START, place)).toBe(time))

test('a meeting without a start has no times', () => {
  expect(segmentClockTime(START, '1:02:03', { hasSeconds: true })).toBe('10:02:03')
  expect([segmentClockTime(undefined, '00:05'), segmentClockTime('?', '00:05')]).toEqual(['', ''])
  expect(elapsedTime(undefined, Date.now())).toBe('0:00')
})

// Rounding comes before the split into units, so 3,599.6 s read 1:00:00.
test.each([
  [-5000, '0:00'],
  [247_400, '4:07'],
  [3_599_600, '1:00:00'],
])('after %i ms it reads %s', (ms, text) => expect(elapsedTime(START, Date.parse(START) + ms)).toBe(text))
