import { beforeEach, expect, test, vi } from 'vitest'
import { useTool } from '../../../testing/turn.ts'
import type { Args } from '../tool.ts'
import { lunarCalendar } from './lunar-calendar.ts'

// This is late in the evening of the first day of a lunar month.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-11-09T23:30') }))

const ask = (args: Args) => useTool(lunarCalendar, args)

test.each<[Args, string]>([
  [{ action: 'convert' }, '2026-11-09 = 农历二〇二六年十月初一'],
  [{ action: 'convert', date: '2026-9-25' }, '2026-09-25 = 农历二〇二六年八月十五 (中秋节)'],
  [{ action: 'convert', date: '2026-12-22' }, '2026-12-22 = 农历二〇二六年冬月十四 (冬至)'],
  [{ action: 'next', lunarMonth: 8, lunarDay: 15 }, '2027-09-15 = 农历二〇二七年八月十五 (中秋节)'],
  [
    { action: 'next', lunarMonth: 0, lunarDay: 1, count: 3 },
    '2026-11-09 = 农历二〇二六年十月初一\n2026-12-09 = 农历二〇二六年冬月初一\n2027-01-08 = 农历二〇二六年腊月初一',
  ],
  // For several years, the last lunar month has only 29 days.
  [{ action: 'next', lunarMonth: 12, lunarDay: 30 }, '2030-02-02 = 农历二〇二九年腊月三十 (除夕)'],
])('%j gets the right dates', async (args, text) => {
  expect(await ask(args)).toEqual({ text, done: true })
})

test.each<[Args, string]>([
  [{ action: 'convert', date: '2026/09/05' }, 'date must be YYYY-MM-DD'],
  [{ action: 'convert', date: '2026-02-30' }, 'date must be YYYY-MM-DD'],
  [{ action: 'next', lunarDay: 1 }, 'lunarMonth must be 1-12, or 0 for every month'],
  [{ action: 'next', lunarMonth: 13, lunarDay: 1 }, 'lunarMonth must be 1-12, or 0 for every month'],
  [{ action: 'next', lunarMonth: 1, lunarDay: 31 }, 'lunarDay must be 1-30'],
])('%j is refused', async (args, text) => {
  expect(await ask(args)).toEqual({ text, done: false })
})
