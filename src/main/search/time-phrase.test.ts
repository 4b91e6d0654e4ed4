import { afterEach, expect, test, vi } from 'vitest'
import { parseTemporalWindow } from './time-phrase.ts'

afterEach(() => vi.unstubAllEnvs())

const at = (year: number, month: number, day: number, hour = 0) =>
  new Date(year, month - 1, day, hour).getTime()

// A Thursday in January.
const NOW = at(2026, 1, 8, 15)

test.each([
  ['the week before last', at(2025, 12, 22), at(2025, 12, 29), ''],
  ['上上周的预算', at(2025, 12, 22), at(2025, 12, 29), '的预算'],
  ['Budget  LAST week, yesterday', at(2025, 12, 29), at(2026, 1, 5), 'Budget , yesterday'],
  ['这周', at(2026, 1, 5), at(2026, 1, 12), ''],
  ['the day before yesterday', at(2026, 1, 6), at(2026, 1, 7), ''],
  ['昨天 谁来了', at(2026, 1, 7), at(2026, 1, 8), '谁来了'],
  ['yesterday’s notes', at(2026, 1, 7), at(2026, 1, 8), 'notes'],
  ['today', at(2026, 1, 8), at(2026, 1, 9), ''],
  ['上个月', at(2025, 12, 1), at(2026, 1, 1), ''],
  ['plans this month', at(2026, 1, 1), at(2026, 2, 1), 'plans'],
  ['recently added', at(2026, 1, 1), at(2026, 1, 9), 'added'],
])('the time that is meant by "%s"', (query, start, end, cleaned) => {
  expect(parseTemporalWindow(query, NOW)).toEqual({ start, end, cleaned })
})

test('only whole words name a time, and a week begins on Monday', () => {
  for (const query of ['成本月报', '线上周会', 'blast week', 'todayish'])
    expect(parseTemporalWindow(query, NOW)).toBeNull()
  expect(parseTemporalWindow('成本月报 本月', NOW)?.cleaned).toBe('成本月报')
  expect(parseTemporalWindow('budget of May', NOW)).toBeNull()
  expect(parseTemporalWindow('this week', at(2026, 1, 5))?.start).toBe(at(2026, 1, 5))
})

test('a time begins and ends at midnight, even if the clocks have changed since', () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  // The clocks went forward in the night to Sunday the 29th.
  const window = parseTemporalWindow('last week', at(2026, 3, 31, 9))
  expect(window).toMatchObject({ start: at(2026, 3, 23), end: at(2026, 3, 30) })
})
