import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ageLabel, isFresh } from './commitment-age.ts'

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-09-29T10:00:00Z') })
})
afterEach(() => {
  vi.useRealTimers()
})

test.each([
  ['2026-09-29T11:00:00Z', 'today', true],
  ['2026-09-29T00:00:00Z', 'today', true],
  ['2026-09-28T23:30:00Z', '1 day ago', true],
  ['2026-09-22T00:00:00Z', '7 days ago', true],
  ['2026-09-21T23:30:00Z', '8 days ago', false],
  ['long ago', 'today', true],
])('a commitment of %s is called "%s", and is shown for a week', (startedAt, label, fresh) => {
  expect(ageLabel(startedAt)).toBe(label)
  expect(isFresh({ meetingId: 'm', meetingTitle: '', text: '', key: '', startedAt })).toBe(fresh)
})
