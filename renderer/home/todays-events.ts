import type { CalendarEvent } from '../../src/shared/contract/calendar.ts'
import { eventStart, lastsForDays } from '../../src/shared/dates/event-times.ts'

// An event that has just begun can still be joined.
const JUST_BEGUN_MS = 10 * 60_000
const MOST = 2

/**
 * Returns the next events of today, for which the user may want to start a recording. Leaves out those that last
 * for days, and those of colleagues.
 */
export function todaysEvents(events: CalendarEvent[], now = new Date()): CalendarEvent[] {
  const tomorrow = new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1).getTime()
  const isNext = (event: CalendarEvent) => {
    const start = eventStart(event)
    return (
      !event.isOthers && !lastsForDays(event) && start > now.getTime() - JUST_BEGUN_MS && start < tomorrow
    )
  }
  return events.filter(isNext).slice(0, MOST)
}
