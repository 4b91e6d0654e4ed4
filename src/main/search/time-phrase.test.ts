import { afterEach, expect, test, vi } from 'vitest'
import { askedTime } from './time-phrase.ts'

afterEach(() => vi.unstubAllEnvs())

const at = (year: number, month: number, day: number, hour = 0) =>
  new Date(year, month - 1, day, hour).getTime()

// A Thursday in January.
const NOW = at(2026, 1, 8, 15)

test.each([
  ['the week before last', at(2025, 12, 22), at(2025, 12, 29), ''],
  ['上上周的预算', at(2025, 12, 22), at(2025, 12, 29), '的预算'],
  ['Budget  LAST week, yesterday', at(2025, 12, 29), at(2026, 1, 5), 'Budget , yesterday'],
  ['这周', at(2026, 1, 5), at(2026, 1, 9), ''],
  ['the call on Monday', at(2026, 1, 5), at(2026, 1, 6), 'the call on Monday'],
  ['budget of December', at(2025, 12, 1), at(2026, 1, 1), 'budget of December'],
  ['the day before yesterday', at(2026, 1, 6), at(2026, 1, 7), ''],
  ['昨天 谁来了', at(2026, 1, 7), at(2026, 1, 8), '谁来了'],
  ['yesterday’s notes', at(2026, 1, 7), at(2026, 1, 8), 'notes'],
  ['today', at(2026, 1, 8), at(2026, 1, 9), ''],
  ['上个月', at(2025, 12, 1), at(2026, 1, 1), ''],
  ['plans this month', at(2026, 1, 1), at(2026, 1, 9), 'plans'],
  ['recently added', at(2026, 1, 1), at(2026, 1, 9), 'added'],
])('the time that is meant by "%s"', (query, start, end, cleaned) => {
  expect(askedTime(query, NOW)).toEqual({ from: start, to: end - 1, cleaned })
})

test('only whole words name a time, and a week begins on Monday', () => {
  for (const query of ['成本月报', '线上周会', 'blast week', 'todayish'])
    expect(askedTime(query, NOW)).toBeNull()
  expect(askedTime('成本月报 本月', NOW)?.cleaned).toBe('成本月报')
  expect(askedTime('this week', at(2026, 1, 5))?.from).toBe(at(2026, 1, 5))
})

test('a time begins and ends at midnight, even if the clocks have changed since', () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  // The clocks went forward in the night to Sunday the 29th.
  const window = askedTime('last week', at(2026, 3, 31, 9))
  expect(window).toMatchObject({ from: at(2026, 3, 23), to: at(2026, 3, 30) - 1 })
})
