// Computes when a scheduled task runs next. Each run is computed from its day, hour and minute, not from the run
// before, so that summer time shifts nothing. When the clock skips the time of a run, it comes an hour later on that
// day; when the clock shows the time twice, it comes the first time.

import type { ScheduleSpec } from '../../../shared/contract/bot-schedules.ts'

type Monthly = Extract<ScheduleSpec, { kind: 'monthly' }>

const DAY_MS = 24 * 60 * 60 * 1000
/** How far to search for a month that has, say, a fifth Monday. One is always found much sooner. */
const MONTHS_AHEAD = 24

/** Returns the first run after `from`. For a task that runs only once, returns its time even if that has passed. */
export function computeNextRun(spec: ScheduleSpec, from = Date.now()): number {
  if (spec.kind === 'once') return spec.at
  const today = new Date(from)
  const timeIn = (days: number) =>
    new Date(today.getFullYear(), today.getMonth(), today.getDate() + days, spec.hh, spec.mm).getTime()

  if (spec.kind === 'monthly') return nextInMonths(spec, today)
  if (spec.kind === 'every') {
    const setOn = dayNumber(new Date(spec.anchor))
    const first = spec.firstDay ? Date.parse(spec.firstDay) / DAY_MS : setOn
    const sinceFirst = dayNumber(today) - first
    // Other first days in the future were set while the clock was fast. `modulo` handles these too.
    const isChosen = first > setOn
    if (isChosen && sinceFirst < 0) return timeIn(-sinceFirst)
    const sinceLast = modulo(sinceFirst, spec.n)
    const last = timeIn(-sinceLast)
    return last > from ? last : timeIn(spec.n - sinceLast)
  }

  const days = spec.kind === 'weekly' ? [spec.dow] : spec.days
  let ahead = 0
  while (ahead < 7 && !(timeIn(ahead) > from && isAmong(days, today.getDay() + ahead))) ahead++
  return timeIn(ahead)
}

const isAmong = (days: number[] | undefined, day: number) => !days?.length || days.includes(day % 7)

const modulo = (value: number, divisor: number) => ((value % divisor) + divisor) % divisor

function dayNumber(date: Date): number {
  return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / DAY_MS
}

function nextInMonths(spec: Monthly, today: Date): number {
  for (let ahead = 0; ahead < MONTHS_AHEAD; ahead++) {
    const run = runInMonth(today.getFullYear(), today.getMonth() + ahead, spec)
    if (run !== null && run > today.getTime()) return run
  }
  return today.getTime() + DAY_MS
}

/** Returns null when the month has no such day. `month` may be larger than 11 and is then in the next year. */
function runInMonth(year: number, month: number, spec: Monthly): number | null {
  const lastDay = new Date(year, month + 1, 0)
  const length = lastDay.getDate()
  const day = 'nth' in spec ? nthWeekday(spec, lastDay) : Math.min(spec.day, length)
  if (day > length) return null
  return new Date(year, month, day === -1 ? length : day, spec.hh, spec.mm).getTime()
}

function nthWeekday({ nth, dow }: { nth: number; dow: number }, lastDay: Date): number {
  const last = lastDay.getDate() - modulo(lastDay.getDay() - dow, 7)
  const first = modulo(last - 1, 7) + 1
  return nth === -1 ? last : first + (nth - 1) * 7
}
