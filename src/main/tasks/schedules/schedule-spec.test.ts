import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { isSpec, validateSpec } from './schedule-spec.ts'

const NOW = new Date('2026-10-01T10:00').getTime()
beforeEach(() => void vi.useFakeTimers({ now: NOW }))
afterEach(() => void vi.useRealTimers())

const at = { hh: 9, mm: 0 }

test.each([
  [
    { kind: 'once', at: NOW + 1, title: 'x' },
    { kind: 'once', at: NOW + 1 },
  ],
  [
    { kind: 'daily', hh: '9', mm: null, days: null },
    { kind: 'daily', hh: 9, mm: 0 },
  ],
  [
    { kind: 'daily', ...at, days: [5, '1', 5] },
    { kind: 'daily', ...at, days: [1, 5] },
  ],
  [
    { kind: 'daily', ...at, days: [6, 5, 4, 3, 2, 1, 0] },
    { kind: 'daily', ...at },
  ],
  [
    { kind: 'monthly', ...at, day: -1, nth: null, dow: 3 },
    { kind: 'monthly', ...at, day: -1 },
  ],
  [
    { kind: 'monthly', ...at, nth: 5, dow: 0 },
    { kind: 'monthly', ...at, nth: 5, dow: 0 },
  ],
  [
    { kind: 'every', ...at, n: 3, anchor: 1 },
    { kind: 'every', ...at, n: 3, anchor: NOW, firstDay: '2026-10-01' },
  ],
  [
    { kind: 'every', ...at, n: 14, firstDay: '2026-10-9' },
    { kind: 'every', ...at, n: 14, anchor: NOW, firstDay: '2026-10-09' },
  ],
])('%j is accepted', (sent, spec) => {
  expect(validateSpec(sent)).toEqual(spec)
  expect(isSpec(spec)).toBe(true)
})

test.each([
  ['tomorrow', 'Missing schedule spec.'],
  [{ kind: 'hourly' }, "`kind` must be 'once', 'daily', 'weekly', 'monthly', or 'every'."],
  [{ kind: 'once' }, "'once' needs `at` (epoch milliseconds)."],
  [{ kind: 'once', at: 1e300 }, "'once' needs `at` (epoch milliseconds)."],
  [{ kind: 'once', at: NOW }, 'That time is already in the past — pick a future time.'],
  [{ kind: 'daily', mm: 0 }, '`hh` must be 0-23.'],
  [{ kind: 'daily', hh: 9, mm: 60 }, '`mm` must be 0-59.'],
  [{ kind: 'daily', ...at, days: [] }, '`days` must be an array of 0 (Sunday) through 6 (Saturday).'],
  [{ kind: 'daily', ...at, days: [7] }, '`days` must be an array of 0 (Sunday) through 6 (Saturday).'],
  [{ kind: 'weekly', ...at }, '`dow` must be 0 (Sunday) through 6 (Saturday).'],
  [{ kind: 'monthly', ...at }, /^monthly needs EITHER/],
  [{ kind: 'monthly', ...at, day: 1, nth: 1, dow: 1 }, /^monthly needs EITHER/],
  [{ kind: 'monthly', ...at, day: 0 }, '`day` must be 1-31, or -1 for the last day of the month.'],
  [{ kind: 'monthly', ...at, nth: 6, dow: 1 }, '`nth` must be 1-5, or -1 for the last one.'],
  [{ kind: 'monthly', ...at, nth: 1 }, '`dow` must be 0 (Sunday) through 6 (Saturday).'],
  [{ kind: 'every', n: 0 }, '`n` must be 1-365 (interval in days).'],
  [{ kind: 'every', ...at, n: 14, firstDay: 'Friday' }, '`firstDay` must be a day such as "2026-11-13".'],
])('%j is refused', (sent, complaint) => {
  expect(() => validateSpec(sent)).toThrow(complaint)
})
