// When events of the calendar are. Their times are texts, each with the offset of its own place.

import type { CalendarEvent } from '../contract/calendar.ts'
import { eventLocalDate } from '../text.ts'

type Times = Pick<CalendarEvent, 'startISO' | 'endISO' | 'allDay'>

/** How long an event without an end lasts. */
const USUAL_LENGTH_MS = 60 * 60_000
const DAY_MS = 24 * 60 * 60_000

/** In epoch milliseconds; Infinity when the text is no time. */
export function eventStart({ startISO }: Times): number {
  return eventLocalDate(startISO)?.getTime() ?? Number.POSITIVE_INFINITY
}

export function eventEnd(event: Times): number {
  const end = eventLocalDate(event.endISO ?? '')?.getTime()
  // Some calendars name the last of several whole days as their end, others the day after it.
  if (event.allDay) return (end ?? eventStart(event)) + DAY_MS
  return end ?? eventStart(event) + USUAL_LENGTH_MS
}

export function byStart(one: CalendarEvent, other: CalendarEvent): number {
  return eventStart(one) - eventStart(other) || 0
}

/** Whole days, and what goes on over night after night, such as a conference: nobody records all of it. */
export function lastsForDays(event: Times): boolean {
  return event.allDay || eventEnd(event) - eventStart(event) >= DAY_MS
}
