// Calculates with days in the form in which they are stored, "YYYY-MM-DD" in local time. A day isn't always 24 hours long: when
// the clocks change, it has 23 or 25.

import { localDateStamp } from '../text.ts'
import { pad2 } from '../two-digits.ts'

/** Whether a text is a day that exists in the calendar. */
export function isDay(text: string): boolean {
  return /^\d{4}-\d{2}-\d{2}$/.test(text) && shiftDay(text, 0) === text
}

/** The day on which a moment is. */
export function dayOf(moment: number): string {
  return localDateStamp(new Date(moment))
}

/** The moment at which the clock shows `minutes` after midnight on a day. */
export function atLocal(day: string, minutes = 0): number {
  const [year, month, date] = day.split('-').map(Number) as [number, number, number]
  return new Date(year, month - 1, date, 0, minutes).getTime()
}

/** The day that a text such as "2026-9-5" names; null if there is no such day. */
export function dayFrom(date: string): string | null {
  const day = date.trim().replace(/-(?=\d(?!\d))/g, '-0')
  return isDay(day) ? day : null
}

/** The moment of a local date and time such as "2026-11-18 09:00"; null if there is no such day or time. */
export function momentOf(dateAndTime: string): number | null {
  const [, date = '', time = ''] = /^([\d-]+)[ T](\d{1,2}:\d{2})(?::\d{2})?$/.exec(dateAndTime.trim()) ?? []
  const [day, minutes] = [dayFrom(date), minutesOf(time)]
  return day && minutes !== null ? atLocal(day, minutes) : null
}

/** The day that is `days` later, or earlier if negative. */
export function shiftDay(day: string, days: number): string {
  const [year, month, date] = day.split('-').map(Number) as [number, number, number]
  return localDateStamp(new Date(year, month - 1, date + days))
}

/** The minutes after midnight for a time such as "9:05"; null if there is no such time. */
export function minutesOf(time: string): number | null {
  const [, hours, minutes] = /^(\d{1,2}):(\d{2})$/.exec(time) ?? []
  if (!hours || !minutes || Number(hours) > 23 || Number(minutes) > 59) return null
  return Number(hours) * 60 + Number(minutes)
}

/** When a matter comes up for which only a day is known: nine o'clock, in minutes after midnight. */
export const MORNING = 9 * 60

/** The minutes after midnight that the clock shows. */
export function minuteOfDay(date: Date): number {
  return date.getHours() * 60 + date.getMinutes()
}

/** As people greet each other: somebody who is still up at night says "good evening". */
export function partOfDay(hour: number): 'morning' | 'afternoon' | 'evening' {
  if (hour < 5 || hour >= 18) return 'evening'
  return hour < 12 ? 'morning' : 'afternoon'
}

export function isWeekend(date: Date): boolean {
  return [0, 6].includes(date.getDay())
}

/** "09:05" */
export function timeOfMinutes(minutes: number): string {
  return `${pad2(Math.floor(minutes / 60))}:${pad2(minutes % 60)}`
}

/** When a day, week or month begins. `offset` 0 is the present one, -1 the one before. Weeks begin on Monday. */
export function startOf(unit: 'day' | 'week' | 'month', offset: number, today: Date): number {
  const [year, month, day] = [today.getFullYear(), today.getMonth(), today.getDate()]
  if (unit === 'month') return new Date(year, month + offset, 1).getTime()
  const monday = day - ((today.getDay() + 6) % 7)
  return new Date(year, month, unit === 'day' ? day + offset : monday + 7 * offset).getTime()
}
