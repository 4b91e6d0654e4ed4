// Chooses the events of the calendar from which something can be learned.

import type { CalendarEvent } from '../../../shared/contract/calendar.ts'
import { dayOf, shiftDay } from '../../../shared/dates/days.ts'
import { eventStart, lastDayOf } from '../../../shared/dates/event-times.ts'
import { userHasDeclined, userHasNotAnswered } from '../../../shared/meetings/invitees.ts'
import { UNTITLED_EVENT } from '../../../shared/meetings/meeting-titles.ts'
import { seriesKey } from '../../../shared/text.ts'
import { withoutCopies } from '../../calendar/event-copies.ts'
import { colleaguesIn, type Person } from './attendees.ts'
import { cleanTitle } from './memory-candidate.ts'

export interface PlannedEvent {
  title: string
  /** What the titles of all occurrences have in common. */
  series: string
  start: number
  lastDay: string
  /** Everybody but the user. Empty when there are too many to know each other. */
  people: Person[]
  /** An invitation that the user has not answered may be from a stranger. */
  isUnanswered: boolean
  event: CalendarEvent
}

/** Returns the events from today on that the user attends. */
export function plannedEvents(events: CalendarEvent[], days: number, self: string[]): PlannedEvent[] {
  return withoutCopies(events).flatMap((event) => plannedEvent(event, days, self))
}

function plannedEvent(event: CalendarEvent, days: number, self: string[]): PlannedEvent[] {
  const title = cleanTitle(event.title)
  const series = seriesKey(title)
  const start = eventStart(event)
  if (!series || title === UNTITLED_EVENT || !Number.isFinite(start)) return []
  if (event.isOthers || userHasDeclined(event.invitees)) return []
  const [lastDay, today] = [lastDayOf(event), dayOf(Date.now())]
  if (lastDay < today || dayOf(start) > shiftDay(today, days)) return []
  const isUnanswered = userHasNotAnswered(event.invitees)
  return [{ title, series, start, lastDay, people: colleaguesIn(event, self), isUnanswered, event }]
}
