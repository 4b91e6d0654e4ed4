// Chooses the events of the calendar from which something can be learned.

import type { CalendarEvent } from '../../../shared/contract/calendar.ts'
import { dayOf, shiftDay } from '../../../shared/dates/days.ts'
import { eventStart } from '../../../shared/dates/event-times.ts'
import { userHasDeclined, userHasNotAnswered } from '../../../shared/meetings/invitees.ts'
import { UNTITLED_EVENT } from '../../../shared/meetings/meeting-titles.ts'
import { seriesKey } from '../../../shared/text.ts'
import { colleaguesIn, type Person } from './attendees.ts'
import { cleanTitle } from './memory-candidate.ts'

export interface PlannedEvent {
  title: string
  /** What the titles of all occurrences have in common. */
  series: string
  start: number
  /** Everybody but the user. Empty when there are too many to know each other. */
  people: Person[]
  /** An invitation that the user has not answered may be from a stranger. */
  isUnanswered: boolean
  event: CalendarEvent
}

/** Returns the events from today on that the user has not declined. */
export function plannedEvents(events: CalendarEvent[], days: number, self: string[]): PlannedEvent[] {
  // Of two copies, the one that the user has answered counts: the other may be a stranger's.
  return events
    .flatMap((event) => plannedEvent(event, days, self))
    .sort((one, other) => Number(one.isUnanswered) - Number(other.isUnanswered))
    .filter(isFirstCopy())
}

function plannedEvent(event: CalendarEvent, days: number, self: string[]): PlannedEvent[] {
  const title = cleanTitle(event.title)
  const series = seriesKey(title)
  const start = eventStart(event)
  if (!series || title === UNTITLED_EVENT || !Number.isFinite(start)) return []
  const [day, today] = [dayOf(start), dayOf(Date.now())]
  if (userHasDeclined(event.invitees) || day < today || day > shiftDay(today, days)) return []
  const isUnanswered = userHasNotAnswered(event.invitees)
  return [{ title, series, start, people: colleaguesIn(event, self), isUnanswered, event }]
}

/** An event that is in two calendars would otherwise look like two occurrences. */
function isFirstCopy(): (event: PlannedEvent) => boolean {
  const seen = new Set<string>()
  return ({ title, start }) => {
    const key = `${start} ${title}`
    if (seen.has(key)) return false
    seen.add(key)
    return true
  }
}
