import { expect, test, vi } from 'vitest'
import { freshness, sourceDay, sourceTime } from './source-day.ts'

const CHANGED = new Date(2026, 9, 5, 13).getTime()

test.each([
  ['raw/meetings/2026-09-12_name.md', 'Pricing 2026-08-01', '2026-09-12'],
  ['wiki/pricing.md', 'Pricing 2026-08-01', '2026-08-01'],
  ['wiki/2026_08/01.md', '', '2026-08-01'],
  ['wiki/20260912345.md', 'Version 2026.13.40', '2026-10-05'],
  ['wiki/2026-08-011.md', '', '2026-10-05'],
])('the page %s with the title "%s" is from %s', (relPath, title, day) => {
  expect(sourceDay(relPath, title, CHANGED)).toBe(day)
  const [year, month, date] = day.split('-').map(Number)
  expect(sourceTime(relPath, title, CHANGED)).toBe(new Date(year!, month! - 1, date).getTime())
})

test('February 31 is read as March 3, and a page without any time has no day', () => {
  expect(sourceTime('wiki/2026-02-31.md', '', CHANGED)).toBe(new Date(2026, 2, 3).getTime())
  expect(sourceDay('a.md', 'a', Number.NaN)).toBe('')
})

test('the freshness of a source halves every sixty days', () => {
  vi.spyOn(Date, 'now').mockReturnValue(CHANGED)
  const days = (count: number) => CHANGED - count * 86_400_000
  expect([-1, 0, 60, 120].map((age) => freshness(days(age)))).toEqual([1, 1, 0.5, 0.25])
})
