// Works out which days, and which time of them, some words mean.

import { dayOf, minuteOfDay, shiftDay, timeOfMinutes } from './days.ts'
import type { Said } from './said-time.ts'

export interface MeantTime {
  /** The first and the last day, YYYY-MM-DD; both absent if the words name only a time, or only how often. */
  from?: string
  to?: string
  /** HH:MM */
  time?: string
  repeats?: true
}

export function meantTime(said: Said, now: Date, looksBack: boolean): MeantTime {
  if (said.minutes !== undefined) {
    const then = new Date(now.getTime() + said.minutes * 60_000)
    const day = dayOf(then.getTime())
    return { from: day, to: day, time: timeOfMinutes(minuteOfDay(then)) }
  }
  const clock = said.clock === undefined ? undefined : onTheClock(said.clock, said)
  const named = daysOf(said, now, looksBack, clock)
  const days = clock !== undefined && clock >= 1440 ? named?.map((day) => shiftDay(day, 1)) : named
  return {
    ...(days && { from: days[0]!, to: days[1]! }),
    ...(clock !== undefined && { time: timeOfMinutes(clock % 1440) }),
    ...(said.repeats && { repeats: true }),
  }
}

/** The minutes after midnight. 今晚12点 is the midnight that ends the day, and has 1440. */
function onTheClock(clock: number, { part, bare }: Said): number {
  const isMorning = clock < 720
  if (clock >= 780) return clock
  // 凌晨12点
  if (part === 'night' && !isMorning) return clock - 720
  if (part === 'evening' || (part === 'afternoon' && isMorning) || (part === 'noon' && clock < 660))
    return clock + 720
  // 3点开会 is a meeting in the afternoon.
  return !part && bare && clock >= 60 && clock < 420 ? clock + 720 : clock
}

type Days = [first: string, last: string]

function daysOf(said: Said, now: Date, looksBack: boolean, clock?: number): Days | null {
  return datesOf(said, now, looksBack) ?? daysFromNow(said, now, looksBack, clock)
}

const dayAt = (year: number, month: number, date: number) => dayOf(new Date(year, month, date).getTime())

/** A month after January 31 is February 28, and so is February 30, which somebody may write for the end of the month. */
const dateIn = (year: number, month: number, date: number) =>
  dayAt(year, month, Math.min(date, new Date(year, month + 1, 0).getDate()))

const inMonths = (now: Date, months: number, date: number) =>
  dateIn(now.getFullYear(), now.getMonth() + months, date)

/** The day itself, or what the words count from it, as "the last 7 days" and "a week from Friday". */
function period({ later, since }: Said, day: string): Days {
  const last = later ? shiftDay(day, later) : day
  return [since ? shiftDay(last, -since) : last, last]
}

/** For words that name a month or a day of the month. */
function datesOf(said: Said, now: Date, looksBack: boolean): Days | null {
  if (said.nth) return period(said, nthWeekdayMeant(said, now, looksBack))
  if (said.month !== undefined) return inNamedMonth(said, said.month - 1, now, looksBack)
  const day = said.date === undefined ? null : dateMeant(said, said.date, now, looksBack)
  return day === null ? null : period(said, day)
}

/** "The first Monday of June" */
function nthWeekdayMeant(said: Said, now: Date, looksBack: boolean): string {
  const today = dayOf(now.getTime())
  const [year, month] = [now.getFullYear(), now.getMonth()]
  const inMonth = said.month === undefined ? month + (said.months ?? 0) : said.month - 1
  const day = nthWeekday(said, said.year ?? year, inMonth)
  if (said.year || said.months || (looksBack ? day <= today : day >= today)) return day
  return nthWeekday(said, year, inMonth + (looksBack ? -1 : 1) * (said.month ? 12 : 1))
}

/** "In June" and "June 5" */
function inNamedMonth(said: Said, month: number, now: Date, looksBack: boolean): Days {
  const today = dayOf(now.getTime())
  const [year, present] = [now.getFullYear(), now.getMonth()]
  const named = said.year ?? (said.years === undefined ? undefined : year + said.years)
  if (said.date === undefined) {
    const nearest = looksBack ? year - (month > present ? 1 : 0) : year + (month < present ? 1 : 0)
    return partOf(said, named ?? nearest, month, looksBack)
  }
  const days = (named ? [named] : [year - 1, year, year + 1]).map((inYear) =>
    dateIn(inYear, month, said.date!),
  )
  // Looking ahead, a day of the last week still counts. Looking back, tomorrow does.
  const nearest = looksBack
    ? days.findLast((day) => day <= shiftDay(today, 1))
    : days.find((day) => day >= shiftDay(today, -7))
  return period(said, nearest ?? days[0]!)
}

/** "The 5th"; null for "Monday 3rd interview", which isn't a third of the month, unless that is a Monday. */
function dateMeant(said: Said, date: number, now: Date, looksBack: boolean): string | null {
  const step = looksBack ? -1 : 1
  const nearest = step * (date - now.getDate()) < 0 ? step : 0
  // In November, "the 31st" is that of December.
  const isMissing = new Date(now.getFullYear(), now.getMonth() + nearest, date).getDate() !== date
  const day = inMonths(now, said.months ?? nearest + (isMissing ? step : 0), date)
  return !said.ordinal || new Date(`${day}T12:00`).getDay() === said.weekday ? day : null
}

/** For words that count from today. */
function daysFromNow(said: Said, now: Date, looksBack: boolean, clock?: number): Days | null {
  const today = dayOf(now.getTime())
  const [year, month, date] = [now.getFullYear(), now.getMonth(), now.getDate()]
  if (said.day !== undefined) {
    return period(said, said.months ? inMonths(now, said.months, date) : shiftDay(today, said.day))
  }
  const monday = shiftDay(today, -((now.getDay() + 6) % 7) + 7 * (said.week ?? 0))
  if (said.weekend) {
    const saturday = shiftDay(monday, 5)
    const isOver = looksBack && said.week === 0 && saturday > today
    return [0, 1].map((days) => shiftDay(saturday, isOver ? days - 7 : days)) as Days
  }
  if (said.weekday !== undefined) {
    if (said.week || (looksBack && said.week === 0))
      return period(said, shiftDay(monday, (said.weekday + 6) % 7))
    const ahead = (said.weekday - now.getDay() + 7) % 7
    // "Friday 9am", said on a Friday evening
    const isOver = ahead === 0 && clock !== undefined && clock < minuteOfDay(now)
    if (isOver && !looksBack && said.week === undefined) return period(said, shiftDay(today, 7))
    return period(said, shiftDay(today, looksBack && ahead ? ahead - 7 : ahead))
  }
  if (said.week !== undefined) return [monday, shiftDay(monday, 6)]
  if (said.months !== undefined) return partOf(said, year, month + said.months, looksBack)
  if (said.years === undefined) return said.closes ? period(said, today) : null
  return said.third
    ? partOf(said, year + said.years, 11, looksBack)
    : [dayAt(year + said.years, 0, 1), dayAt(year + said.years, 11, 31)]
}

function nthWeekday({ weekday = 0, nth = 1 }: Said, year: number, month: number): string {
  const first = new Date(year, month + (nth < 0 ? 1 : 0), 1)
  const ahead = (weekday - first.getDay() + 7) % 7
  return dayAt(first.getFullYear(), first.getMonth(), 1 + ahead + 7 * (nth < 0 ? -1 : nth - 1))
}

/** A month, or its first, second or last ten days. Looking ahead, its end is a deadline, and so the last day. */
function partOf({ third }: Said, year: number, month: number, looksBack: boolean): Days {
  const last = new Date(year, month + 1, 0).getDate()
  const [from, to] = [
    [1, 10],
    [11, 20],
    [looksBack ? last - 9 : last, last],
  ][third ?? -1] ?? [1, last]
  return [from!, to!].map((date) => dayAt(year, month, date)) as Days
}
