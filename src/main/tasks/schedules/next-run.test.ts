import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ScheduleSpec } from '../../../shared/contract/bot-schedules.ts'
import { timeOfDay } from '../../../shared/dates/day-labels.ts'
import { dayOf } from '../../../shared/dates/days.ts'
import { computeNextRun } from './next-run.ts'

// In Berlin, clocks go forward on 29 March 2026, from 2:00 to 3:00, and back on 25 October, from 3:00 to 2:00.
beforeEach(() => void vi.stubEnv('TZ', 'Europe/Berlin'))
afterEach(() => void vi.unstubAllEnvs())

/** Returns the days and times of the next runs, each computed at the time of the one before. */
function runs(spec: ScheduleSpec, from: string, count = 3): string[] {
  const times = [new Date(from).getTime()]
  for (let run = 0; run < count; run++) times.push(computeNextRun(spec, times.at(-1)))
  return times.slice(1).map((time) => `${dayOf(time)} ${timeOfDay(new Date(time))}`)
}

const at = (hh: number, mm = 0) => ({ hh, mm })
const anchor = new Date('2026-03-20T12:00').getTime()

test.each<[string, ScheduleSpec, string, string[]]>([
  [
    'every day',
    { kind: 'daily', ...at(9, 30) },
    '2026-10-01T09:30',
    ['2026-10-02 09:30', '2026-10-03 09:30'],
  ],
  [
    'on working days, from a Friday morning on',
    { kind: 'daily', ...at(9), days: [1, 2, 3, 4, 5] },
    '2026-10-02T08:00',
    ['2026-10-02 09:00', '2026-10-05 09:00'],
  ],
  [
    'daily, but only on Fridays',
    { kind: 'daily', ...at(9), days: [5] },
    '2026-10-02T09:00',
    ['2026-10-09 09:00'],
  ],
  ['every week', { kind: 'weekly', dow: 5, ...at(17) }, '2026-10-02T17:00', ['2026-10-09 17:00']],
  [
    'on the 31st of each month',
    { kind: 'monthly', day: 31, ...at(8) },
    '2027-12-31T08:00',
    ['2028-01-31 08:00', '2028-02-29 08:00', '2028-03-31 08:00', '2028-04-30 08:00'],
  ],
  [
    'on the last day of each month',
    { kind: 'monthly', day: -1, ...at(8) },
    '2027-01-31T08:00',
    ['2027-02-28 08:00', '2027-03-31 08:00'],
  ],
  [
    'on the fifth Monday, which few months have',
    { kind: 'monthly', nth: 5, dow: 1, ...at(8) },
    '2026-10-01T08:00',
    ['2026-11-30 08:00', '2027-03-29 08:00'],
  ],
  [
    'on the last Friday of each month',
    { kind: 'monthly', nth: -1, dow: 5, ...at(8) },
    '2026-10-01T08:00',
    ['2026-10-30 08:00', '2026-11-27 08:00'],
  ],
  [
    'on the first Sunday, which may be the 1st',
    { kind: 'monthly', nth: 1, dow: 0, ...at(8) },
    '2026-10-31T08:00',
    ['2026-11-01 08:00', '2026-12-06 08:00'],
  ],
  [
    'at a time that the clock skips',
    { kind: 'daily', ...at(2, 30) },
    '2026-03-28T12:00',
    ['2026-03-29 03:30', '2026-03-30 02:30'],
  ],
  [
    'at a time that the clock shows twice',
    { kind: 'daily', ...at(2, 30) },
    '2026-10-24T12:00',
    ['2026-10-25 02:30', '2026-10-26 02:30'],
  ],
  [
    'every week, when summer time begins',
    { kind: 'weekly', dow: 1, ...at(0) },
    '2026-03-23T00:00',
    ['2026-03-30 00:00'],
  ],
  [
    'every three days, when summer time begins',
    { kind: 'every', n: 3, ...at(9), anchor },
    '2026-03-26T09:00',
    ['2026-03-29 09:00', '2026-04-01 09:00'],
  ],
  [
    'every three days, after years',
    { kind: 'every', n: 3, ...at(9), anchor },
    '2028-02-28T08:00',
    ['2028-02-29 09:00', '2028-03-03 09:00'],
  ],
  [
    'every three days, counted from a day in the future',
    { kind: 'every', n: 3, ...at(9), anchor },
    '2026-03-12T08:00',
    ['2026-03-14 09:00', '2026-03-17 09:00', '2026-03-20 09:00'],
  ],
  [
    'every second Friday, from a Friday in three weeks on',
    { kind: 'every', n: 14, ...at(9), anchor, firstDay: '2026-04-10' },
    '2026-03-20T12:00',
    ['2026-04-10 09:00', '2026-04-24 09:00'],
  ],
])('the next runs of a task %s', (_, spec, from, expected) => {
  expect(runs(spec, from, expected.length)).toEqual(expected)
})

test('a task that runs every few days begins today if its time of day is still to come', () => {
  const spec = { kind: 'every', n: 3, ...at(9), anchor } as const
  expect(runs(spec, '2026-03-20T08:00', 1)).toEqual(['2026-03-20 09:00'])
  expect(runs(spec, '2026-03-20T10:00', 1)).toEqual(['2026-03-23 09:00'])
})
