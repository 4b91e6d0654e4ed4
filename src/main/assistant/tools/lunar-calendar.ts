// A tool for dates of the Chinese lunar calendar, which models often get wrong. It works without a network.

import type { Solar } from 'lunar-typescript'
import { dayFrom, dayOf } from '../../../shared/dates/days.ts'
import { trimmed } from '../../../shared/untrusted.ts'
import { did, didNot, howMany, objectWith, type Tool } from '../tool.ts'

/** The library is large and rarely needed, so it is loaded with its first use. */
const calendar = () => import('lunar-typescript')

const MONTHS = 12
const LONGEST_MONTH = 30
const MOST_DATES = 13

export const lunarCalendar: Tool = {
  name: 'lunar_calendar',
  description:
    'Chinese lunar calendar, fully offline: converts a Gregorian date to its lunar date and festivals, or finds the next Gregorian dates of a lunar day ("农历八月十五", "妈妈农历生日", "初一十五"). ALWAYS use this before scheduling anything phrased in lunar terms; never guess lunar dates.',
  parameters: objectWith(['action'], {
    action: {
      type: 'string',
      enum: ['convert', 'next'],
      description:
        'convert: Gregorian date (default today) to lunar date and festivals; next: upcoming Gregorian dates of a lunar month and day',
    },
    date: { type: 'string', description: 'convert: "YYYY-MM-DD"; omit it for today' },
    lunarMonth: {
      type: 'number',
      description:
        'next: lunar month 1-12, or 0 for every month (the 1st of every lunar month is month 0, day 1)',
    },
    lunarDay: { type: 'number', description: 'next: lunar day 1-30' },
    count: { type: 'number', description: 'next: how many occurrences (default 1, at most 13)' },
  }),
  writes: false,
  async run({ action, date, lunarMonth, lunarDay, count }) {
    if (action !== 'next') {
      const day = trimmed(date) ? dayFrom(trimmed(date)) : dayOf(Date.now())
      return day ? did(lineOf(await solar(day))) : didNot('date must be YYYY-MM-DD')
    }
    const [month, day] = [Number(lunarMonth ?? Number.NaN), Number(lunarDay)]
    if (!Number.isInteger(month) || month < 0 || month > MONTHS) {
      return didNot('lunarMonth must be 1-12, or 0 for every month')
    }
    if (!Number.isInteger(day) || day < 1 || day > LONGEST_MONTH) return didNot('lunarDay must be 1-30')
    const dates = await nextDates(month, day, howMany(count, 1, MOST_DATES))
    return did(dates.map(lineOf).join('\n'))
  },
}

async function solar(day: string): Promise<Solar> {
  const [year, month, date] = day.split('-').map(Number) as [number, number, number]
  return (await calendar()).Solar.fromYmd(year, month, date)
}

/** The next dates of a lunar day, including today. Month 0 stands for every month. Leap months, which are below 0, are left out. */
async function nextDates(month: number, day: number, wanted: number): Promise<Solar[]> {
  const dates: Solar[] = []
  for (let date = await solar(dayOf(Date.now())); dates.length < wanted; date = date.next(1)) {
    const lunar = date.getLunar()
    const isInMonth = month === 0 ? lunar.getMonth() > 0 : lunar.getMonth() === month
    if (isInMonth && lunar.getDay() === day) dates.push(date)
  }
  return dates
}

/** Returns, for example, "2026-09-25 = 农历二〇二六年八月十五 (中秋节)". */
function lineOf(date: Solar): string {
  const lunar = date.getLunar()
  const occasions = [...lunar.getFestivals(), lunar.getJieQi()].filter(Boolean)
  const named = occasions.length > 0 ? ` (${occasions.join(', ')})` : ''
  return `${date.toYmd()} = 农历${lunar.getYearInChinese()}年${lunar.getMonthInChinese()}月${lunar.getDayInChinese()}${named}`
}
