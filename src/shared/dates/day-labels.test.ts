import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  dayLabel,
  longDate,
  messageTime,
  monthYear,
  shortDate,
  shortDateIn,
  timeSpan,
  weekdayAndDate,
  whenLabel,
} from './day-labels.ts'

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 8, 29, 10, 0) })
})
afterEach(() => {
  vi.useRealTimers()
})

test.each([
  [new Date(2026, 8, 29, 0, 0), 'Today'],
  [new Date(2026, 8, 28, 23, 50), 'Yesterday'],
  [new Date(2026, 8, 27, 23, 50), 'September 27'],
  [new Date(2026, 9, 1), 'October 1'],
  [new Date(2025, 11, 31), 'December 31, 2025'],
])('%s is %s', (date, label) => {
  expect(dayLabel(date.getTime())).toBe(label)
})

test('writes dates in several forms, and a dash where there is none', () => {
  expect(shortDate('2026-09-29T09:05:00Z')).toBe('Sep 29')
  expect([shortDate(''), shortDate('soon')]).toEqual(['—', '—'])
  expect(longDate()).toBe('Tuesday, Sep 29')
  expect(monthYear(new Date())).toBe('September 2026')
})

test.each([
  [new Date(2026, 8, 29, 0, 5), 'today 00:05'],
  [new Date(2026, 8, 30, 23, 59), 'tomorrow 23:59'],
  [new Date(2026, 8, 28, 9, 0), 'yesterday 09:00'],
  [new Date(2026, 9, 1, 14, 0), 'Thu, Oct 1, 14:00'],
  [new Date(2027, 9, 1, 14, 0), 'Fri, Oct 1, 2027, 14:00'],
])('%s is written as "%s"', (date, label) => {
  expect(whenLabel(date.getTime())).toBe(label)
})

test.each([
  ['2026-09-29T09:05', '2026-09-29T14:15', '09:05 – 14:15'],
  ['2026-09-29T23:30', '2026-09-30T00:10', '23:30 – 00:10'],
  ['2026-09-29T09:05:01', '2026-09-29T09:05:40', '09:05'],
  ['2026-09-29T09:05', undefined, '09:05'],
  ['', '2026-09-29T10:15', ''],
])('the time from %s to %s is written as "%s"', (start, end, span) => expect(timeSpan(start, end)).toBe(span))

test('writes dates in Chinese', () => {
  const [yesterday, tomorrow, lastYear] = [
    new Date(2026, 8, 28, 9),
    new Date(2026, 8, 30, 9),
    new Date(2025, 11, 31, 9),
  ]
  expect([yesterday, tomorrow, lastYear].map((date) => dayLabel(date.getTime(), 'zh'))).toEqual([
    '昨天',
    '9月30日',
    '2025年12月31日',
  ])
  expect([yesterday, tomorrow, lastYear].map((date) => whenLabel(date.getTime(), 'zh'))).toEqual([
    '昨天 09:00',
    '明天 09:00',
    '2025年12月31日周三 09:00',
  ])
  expect(messageTime(yesterday.getTime(), 'zh')).toBe('9月28日 09:00')
  expect([longDate(yesterday, 'zh'), weekdayAndDate(yesterday, 'zh')]).toEqual([
    '9月28日 星期一',
    '星期一 · 9月28日',
  ])
  expect([monthYear(yesterday, 'zh'), shortDateIn('zh', 'soon')]).toEqual(['2026年9月', '—'])
})
