// How days and times are written, for people and for models.

import { atLocal } from './days.ts'
import { pad2 } from './text.ts'

const write = (date: Date, parts: Intl.DateTimeFormatOptions) => date.toLocaleDateString('en-US', parts)

/** A time is an ISO text, or milliseconds. */
function parsed(time: string | number | undefined): Date | null {
  const date = new Date(time || Number.NaN)
  return Number.isNaN(date.getTime()) ? null : date
}

/** "Today", "Yesterday", "September 29", or with its year when that is not this one. */
export function dayLabel(ts: number): string {
  const date = new Date(ts)
  const now = new Date()
  if (date.toDateString() === now.toDateString()) return 'Today'
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1)
  if (date.toDateString() === yesterday.toDateString()) return 'Yesterday'
  const thisYear = date.getFullYear() === now.getFullYear()
  return write(date, { month: 'long', day: 'numeric', ...(!thisYear && { year: 'numeric' }) })
}

/** "Sep 29"; a dash without a date. */
export function shortDate(time: string | number | undefined): string {
  const date = parsed(time)
  return date ? write(date, { month: 'short', day: 'numeric' }) : '—'
}

/** "Tuesday, Sep 29". */
export function longDate(date = new Date()): string {
  return write(date, { weekday: 'long', month: 'short', day: 'numeric' })
}

/**
 * "Sep 29 (Tuesday)", for a day as it is stored.
 * @awaited
 */
export function dayWords(day: string): string {
  const date = new Date(atLocal(day))
  return `${shortDate(date.getTime())} (${write(date, { weekday: 'long' })})`
}

/** "9:05 a.m."; empty without a date. */
export function clockTime(iso: string | undefined): string {
  const date = parsed(iso)
  if (!date) return ''
  const hours = date.getHours()
  return `${hours % 12 || 12}:${pad2(date.getMinutes())} ${hours < 12 ? 'a.m.' : 'p.m.'}`
}

/** "14:05". */
export function timeOfDay(date: Date): string {
  return `${pad2(date.getHours())}:${pad2(date.getMinutes())}`
}

/** "September 2026". */
export function monthYear(date: Date): string {
  return write(date, { month: 'long', year: 'numeric' })
}
