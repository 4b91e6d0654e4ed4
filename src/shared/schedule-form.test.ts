import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Repeat, specFromFields } from './schedule-form.ts'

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
])('%s %s %s', (repeat, date, time, spec) => {
  expect(specFromFields({ repeat, date, time })).toEqual(spec)
})
