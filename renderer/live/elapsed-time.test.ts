/*
 * Checks the running time with two-digit minutes, including a clock before the start and a time
 * that is no number, which both read 00:00.
 */
import { expect, test } from 'vitest'
import { elapsedTime } from './elapsed-time.ts'

const START = '2026-10-05T09:00:00Z'

test.each([
  [-5000, '00:00'],
  [247_400, '04:07'],
  [3_599_600, '1:00:00'],
  [Number.NaN, '00:00'],
])('a meeting that has been running for %i ms shows %s', (ms, text) =>
  expect(elapsedTime(START, Date.parse(START) + ms)).toBe(text),
)
