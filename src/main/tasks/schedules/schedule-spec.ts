// Checks the times at which a scheduled task should run. The messages of its errors are shown to the user and to the
// assistant.

import type { ScheduleSpec } from '../../../shared/contract/bot-schedules.ts'
import { dayFrom, dayOf, isDay } from '../../../shared/dates/days.ts'
import { isRecord, record, text } from '../../../shared/untrusted.ts'
import { ErrorForUser } from '../../foundation/error-for-user.ts'

const isWhole = (value: unknown, lowest: number, highest: number): value is number =>
  Number.isInteger(value) && (value as number) >= lowest && (value as number) <= highest

const isHour = (value: unknown) => isWhole(value, 0, 23)
const isMinute = (value: unknown) => isWhole(value, 0, 59)
const isWeekday = (value: unknown) => isWhole(value, 0, 6)
const isDayOfMonth = (value: unknown) => value === -1 || isWhole(value, 1, 31)
const isOccurrence = (value: unknown) => value === -1 || isWhole(value, 1, 5)
const isInterval = (value: unknown) => isWhole(value, 1, 365)

/** Some numbers are too large for a date, and nothing can be computed from them. */
const isMoment = (value: unknown) => typeof value === 'number' && !Number.isNaN(new Date(value).getTime())

/** Whether a stored value has the form of a `ScheduleSpec`. */
export function isSpec(value: unknown): value is ScheduleSpec {
  const { kind, at, hh, mm, days, dow, day, nth, n, anchor, firstDay } = record(value)
  if (kind === 'once') return isMoment(at)
  if (!isHour(hh) || !isMinute(mm)) return false
  switch (kind) {
    case 'daily':
      return days === undefined || (Array.isArray(days) && days.every(isWeekday))
    case 'weekly':
      return isWeekday(dow)
    case 'monthly':
      return nth === undefined ? isDayOfMonth(day) : day === undefined && isOccurrence(nth) && isWeekday(dow)
    case 'every':
      return isInterval(n) && isMoment(anchor) && (firstDay === undefined || isDay(text(firstDay)))
    default:
      return false
  }
}

const WEEKDAY_COMPLAINT = '`dow` must be 0 (Sunday) through 6 (Saturday).'

/**
 * Turns what a page or a model has sent into a spec. Throws an error that says what is wrong with it. For a task that
 * already exists, `before` is its spec until now.
 */
export function validateSpec(raw: unknown, before?: ScheduleSpec): ScheduleSpec {
  if (!isRecord(raw)) throw new Error('Missing schedule spec.')
  switch (raw.kind) {
    case 'once':
      return { kind: 'once', at: timeAhead(raw.at) }
    case 'daily':
      return { kind: 'daily', ...timeOfDay(raw), ...someDays(raw.days) }
    case 'weekly':
      return { kind: 'weekly', ...timeOfDay(raw), dow: checked(raw.dow, isWeekday, WEEKDAY_COMPLAINT) }
    case 'monthly':
      return { kind: 'monthly', ...timeOfDay(raw), ...dayOfMonth(raw) }
    case 'every': {
      const n = checked(raw.n, isInterval, '`n` must be 1-365 (interval in days).')
      return { kind: 'every', n, ...timeOfDay(raw), ...rhythm(n, raw.firstDay, before) }
    }
    default:
      throw new Error("`kind` must be 'once', 'daily', 'weekly', 'monthly', or 'every'.")
  }
}

/** Returns the value as a number, since models sometimes send numbers as text. */
function checked(value: unknown, isRight: (value: number) => boolean, complaint: string): number {
  const read = Number(value)
  if (!isRight(read)) throw new Error(complaint)
  return read
}

function timeAhead(value: unknown): number {
  const at = checked(value, isMoment, "'once' needs `at` (epoch milliseconds).")
  if (at <= Date.now()) throw new ErrorForUser(ALREADY_PAST)
  return at
}

export const ALREADY_PAST = {
  en: 'That time is already in the past — pick a future time.',
  zh: '这个时间已经过去了——请选一个之后的时间。',
}

function timeOfDay({ hh, mm }: Record<string, unknown>): { hh: number; mm: number } {
  return {
    hh: checked(hh, isHour, '`hh` must be 0-23.'),
    mm: checked(mm ?? 0, isMinute, '`mm` must be 0-59.'),
  }
}

/** Returns no list when all seven days are given, since that means every day. */
function someDays(value: unknown): { days?: number[] } {
  if (isAbsent(value)) return {}
  const days = Array.isArray(value) ? [...new Set(value.map(Number))] : []
  if (days.length === 0 || !days.every(isWeekday)) {
    throw new Error('`days` must be an array of 0 (Sunday) through 6 (Saturday).')
  }
  return days.length === 7 ? {} : { days: days.sort((a, b) => a - b) }
}

/** From which day on the days are counted. */
function rhythm(n: number, firstDay: unknown, before?: ScheduleSpec): { anchor: number; firstDay?: string } {
  if (isAbsent(firstDay)) {
    // A task that runs every few days keeps its days when only the time of day changes.
    if (before?.kind === 'every' && before.n === n) {
      return { anchor: before.anchor, ...(before.firstDay && { firstDay: before.firstDay }) }
    }
    return { anchor: Date.now(), firstDay: dayOf(Date.now()) }
  }
  const day = dayFrom(text(firstDay))
  if (!day) throw new Error('`firstDay` must be a day such as "2026-11-13".')
  return { anchor: Date.now(), firstDay: day }
}

function dayOfMonth({
  day,
  nth,
  dow,
}: Record<string, unknown>): { day: number } | { nth: number; dow: number } {
  if (isAbsent(day) === isAbsent(nth)) {
    throw new Error('monthly needs EITHER `day` (1-31, or -1 = last day) OR `nth` + `dow`.')
  }
  if (isAbsent(nth)) {
    return { day: checked(day, isDayOfMonth, '`day` must be 1-31, or -1 for the last day of the month.') }
  }
  return {
    nth: checked(nth, isOccurrence, '`nth` must be 1-5, or -1 for the last one.'),
    dow: checked(dow, isWeekday, WEEKDAY_COMPLAINT),
  }
}

const isAbsent = (value: unknown) => value === undefined || value === null
