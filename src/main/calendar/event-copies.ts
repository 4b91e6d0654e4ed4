// One event can be in several calendars of the user, and be listed once for each.

import type { CalendarEvent } from '../../shared/contract/calendar.ts'
import { eventStart } from '../../shared/dates/event-times.ts'
import { userHasDeclined, userHasNotAnswered } from '../../shared/meetings/invitees.ts'
import { inOneLine } from '../../shared/text.ts'

/** Returns each event once, in the same order. */
export function withoutCopies(events: CalendarEvent[]): CalendarEvent[] {
  const distinct = new Map<string, CalendarEvent>()
  for (const event of events) {
    // The events are compared by their moment, since each calendar writes the time in its own time zone.
    const key = `${eventStart(event)}|${inOneLine(event.title)}`
    const known = distinct.get(key)
    if (!known || surety(event) > surety(known)) distinct.set(key, event)
  }
  return [...distinct.values()]
}

/** How surely an event is one that the user attends. A stranger may have sent an invitation that looks like one of their meetings. */
function surety({ isOthers, invitees }: CalendarEvent): number {
  if (isOthers || userHasDeclined(invitees)) return 0
  return userHasNotAnswered(invitees) ? 1 : 2
}
