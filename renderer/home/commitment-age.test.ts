/*
 * Checks the labels and the one-week limit of commitments against a clock that stands still.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ageLabel, isFresh } from './commitment-age.ts'

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-09-29T10:00:00Z') })
})
afterEach(() => {
  vi.useRealTimers()
})

// Half an hour across midnight makes a day's difference. Seven days is the last age that counts as
// fresh, and an unreadable date counts as today.
test.each([
  ['2026-09-29T11:00:00Z', 'today', '今天', true],
  ['2026-09-29T00:00:00Z', 'today', '今天', true],
  ['2026-09-28T23:30:00Z', '1 day ago', '1 天前', true],
  ['2026-09-22T00:00:00Z', '7 days ago', '7 天前', true],
  ['2026-09-21T23:30:00Z', '8 days ago', '8 天前', false],
  ['long ago', 'today', '今天', true],
])('a commitment of %s is called "%s" or "%s", and is shown for a week', (startedAt, en, zh, fresh) => {
  expect([ageLabel(startedAt, 'en'), ageLabel(startedAt, 'zh')]).toEqual([en, zh])
  expect(isFresh({ meetingId: 'm', meetingTitle: '', text: '', key: '', startedAt })).toBe(fresh)
})
