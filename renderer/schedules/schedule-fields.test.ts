/*
 * Checks both directions between the form's fields and the stored schedule. The first table turns
 * fields into a schedule or the name of a problem, the second turns a schedule into fields, or
 * null where the fields can't express it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ScheduleSpec } from '../../src/shared/contract/bot-schedules.ts'
import { fieldsFromSpec, type Repeat, specFromFields } from './schedule-fields.ts'

// The clock decides the rows for "once": a time must be later than now, so 14:36 is accepted and
// 14:35, the present moment, is already past.
beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 8, 29, 14, 35) })
})
afterEach(() => {
  vi.useRealTimers()
})

const today = '2026-09-29'
const once = (hours: number, minutes: number) => ({
  kind: 'once',
  at: new Date(2026, 8, 29, hours, minutes).getTime(),
})

test.each<[Repeat, string, string, unknown]>([
  ['once', today, '14:36', once(14, 36)],
  ['once', today, '14:35', 'past'],
  ['once', '', '16:00', 'incomplete'],
  ['once', today, '', 'incomplete'],
  ['daily', '', '09:05', { kind: 'daily', hh: 9, mm: 5 }],
  ['weekdays', '', '00:00', { kind: 'daily', hh: 0, mm: 0, days: [1, 2, 3, 4, 5] }],
  ['0', '', '23:59', { kind: 'weekly', dow: 0, hh: 23, mm: 59 }],
  ['5', '', '', 'incomplete'],
  ['monthly', '', '09:00', { kind: 'monthly', hh: 9, mm: 0, day: -1 }],
])('the fields become a schedule, or a problem: %s %s %s', (repeat, date, time, spec) => {
  // Each row passes the last day of the month, but only "monthly" reads it.
  expect(specFromFields({ repeat, date, time, day: -1 })).toEqual(spec)
})

// The order of the days doesn't matter, and a list of all seven counts as daily. An interval of
// one day still gives null, because its kind has no counterpart in the fields.
test.each<[ScheduleSpec, object | null]>([
  [
    { kind: 'once', at: new Date(2026, 0, 5, 9, 5).getTime() },
    { repeat: 'once', date: '2026-01-05', time: '09:05' },
  ],
  [
    { kind: 'daily', hh: 9, mm: 5, days: [0, 1, 2, 3, 4, 5, 6] },
    { repeat: 'daily', time: '09:05' },
  ],
  [{ kind: 'daily', hh: 9, mm: 0, days: [5, 4, 3, 2, 1] }, { repeat: 'weekdays' }],
  [{ kind: 'daily', hh: 9, mm: 0, days: [0, 6] }, null],
  [
    { kind: 'weekly', hh: 0, mm: 0, dow: 0 },
    { repeat: '0', time: '00:00' },
  ],
  [
    { kind: 'monthly', hh: 9, mm: 0, day: 1 },
    { repeat: 'monthly', time: '09:00', day: 1 },
  ],
  [{ kind: 'monthly', hh: 9, mm: 0, nth: 2, dow: 2 }, null],
  [{ kind: 'every', hh: 9, mm: 0, n: 1, anchor: 0 }, null],
])('a schedule fills the fields, if they can show it: %j', (spec, fields) => {
  // Compares only the listed fields, since the others are filled with proposals that depend on the
  // clock.
  if (fields) expect(fieldsFromSpec(spec)).toMatchObject(fields)
  else expect(fieldsFromSpec(spec)).toBeNull()
})
