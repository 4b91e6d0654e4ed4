// When events of the calendar begin and end. Their times are texts with the time zone of the place where the event is.

import type { CalendarEvent } from '../contract/calendar.ts'
import { atLocal, dayOf, shiftDay } from './days.ts'

type Times = Pick<CalendarEvent, 'startISO' | 'endISO' | 'allDay'>

/** How long an event is assumed to last if it has no end. */
const USUAL_LENGTH_MS = 60 * 60_000
const DAY_MS = 24 * 60 * 60_000

/** When a calendar event starts; null if its text isn't a date. */
export function eventLocalDate(start: string): Date | null {
  const text = start.trim()
  // A bare date would be read as midnight in UTC, which is the day before in America.
  const date = new Date(/^\d{4}-\d{2}-\d{2}$/.test(text) ? `${text}T00:00` : text)
  return Number.isNaN(date.getTime()) ? null : date
}

/** When the event starts, in milliseconds; Infinity if its text isn't a time. */
export function eventStart({ startISO }: Times): number {
  return eventLocalDate(startISO)?.getTime() ?? Number.POSITIVE_INFINITY
}

/** When the event ends, in milliseconds. Whole days end with the day before the one that the calendar gives as their end. */
export function eventEnd(event: Times): number {
  const [start, end] = [eventStart(event), eventLocalDate(event.endISO ?? '')?.getTime()]
  if (!event.allDay || !Number.isFinite(start)) return end ?? start + USUAL_LENGTH_MS
  return end && end > start ? end : atLocal(shiftDay(dayOf(start), 1))
}

export function byStart(one: CalendarEvent, other: CalendarEvent): number {
  return eventStart(one) - eventStart(other) || 0
}

/** Whether an event takes a whole day or longer, such as a holiday or a conference, so that nobody records all of it. */
export function lastsForDays(event: Times): boolean {
  return event.allDay || eventEnd(event) - eventStart(event) >= DAY_MS
}

/** The last day that an event takes. One that is shorter than a day counts for the day on which it begins. */
export function lastDayOf(event: Times): string {
  return dayOf(lastsForDays(event) ? eventEnd(event) - 1 : eventStart(event))
}

/** Whether an event takes a day, which may be in the middle of a holiday. */
export function isOnDay(event: Times, day: string): boolean {
  const start = eventStart(event)
  return Number.isFinite(start) && dayOf(start) <= day && day <= lastDayOf(event)
}
