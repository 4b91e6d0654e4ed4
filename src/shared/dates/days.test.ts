import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { atLocal, minutesOf, momentOf, shiftDay, timeOfMinutes } from './days.ts'

beforeEach(() => void vi.stubEnv('TZ', 'Europe/Berlin'))
afterEach(() => void vi.unstubAllEnvs())

test('keeps the time on the clock when a day has 23 or 25 hours', () => {
  expect(new Date(atLocal('2026-03-29', 9 * 60)).toISOString()).toBe('2026-03-29T07:00:00.000Z')
  expect(new Date(atLocal('2026-10-25', 9 * 60)).toISOString()).toBe('2026-10-25T08:00:00.000Z')
  expect([shiftDay('2026-10-24', 1), shiftDay('2026-10-25', 1), shiftDay('2026-03-30', -1)]).toEqual([
    '2026-10-25',
    '2026-10-26',
    '2026-03-29',
  ])
  expect(shiftDay('2028-02-28', 1)).toBe('2028-02-29')
})

test.each([
  ['9:05', 545],
  ['00:00', 0],
  ['23:59', 1439],
  ['24:00', null],
  ['9:60', null],
  ['9.05', null],
])('%s is %s minutes after midnight', (time, minutes) => {
  expect(minutesOf(time)).toBe(minutes)
  if (minutes !== null) expect(minutesOf(timeOfMinutes(minutes))).toBe(minutes)
})

test.each([
  ['2026-11-18 09:00', '2026-11-18T08:00:00.000Z'],
  [' 2026-7-8T9:05:30 ', '2026-07-08T07:05:00.000Z'],
  ['2026-02-30 09:00', undefined],
  ['2026-13-01 09:00', undefined],
  ['2026-11-18 24:00', undefined],
  ['2026-11-18', undefined],
  ['tomorrow 09:00', undefined],
])('the local time "%s" is the moment %s', (written, moment) => {
  const at = momentOf(written)
  expect(at === null ? undefined : new Date(at).toISOString()).toBe(moment)
})
