// Decides to which calendar event a recording belongs that has just begun.

import type { CalendarEvent } from '../../shared/contract/calendar.ts'
import { eventEnd, eventStart, lastsForDays } from '../../shared/dates/event-times.ts'
import { callService } from '../../shared/meetings/call-apps.ts'
import { userHasNotAnswered } from '../../shared/meetings/invitees.ts'

/** People may join a call this long before it begins. */
const EARLY_MS = 15 * 60_000
/** A recording that begins this shortly before the end of an event belongs to the next one. */
const ENDING_SOON_MS = 5 * 60_000
const DAY_MS = 24 * 60 * 60_000

/**
 * Words in the title of a recording, and the call service that they name. The links of events lead to these services.
 */
const SERVICES: [said: string, service: string][] = [
  ['teams', 'Teams'],
  ['zoom', 'Zoom'],
  ['google meet', 'Meet'],
]

/**
 * Returns the event to which a recording with this title belongs. Only events that the user has with other people
 * count.
 */
export function pickEvent(events: CalendarEvent[], now: number, title: string): CalendarEvent | null {
  const wanted = title.trim().toLowerCase()
  const service = SERVICES.find(([said]) => wanted.includes(said))?.[1]
  const rank = (event: CalendarEvent) => {
    const isNamed = isCalled(event, title)
    // A stranger may have sent an invitation for the time of a meeting, to be taken for one of its people.
    const isAnswered = !userHasNotAnswered(event.invitees)
    const isOnService = service !== undefined && callService(event.meetingUrl ?? '') === service
    return (isNamed ? 4 : 0) + (isAnswered ? 2 : 0) + (isOnService ? 1 : 0)
  }
  const candidates = events
    .filter((event) => isWithOthers(event) && isOnNow(event, now))
    .map((event) => ({ event, rank: rank(event), distance: distance(event, now) }))
  candidates.sort((one, other) => other.rank - one.rank || one.distance - other.distance)
  return candidates[0]?.event ?? null
}

export function isCalled(event: CalendarEvent, title: string): boolean {
  const [name, wanted] = [event.title, title].map((text) => text.trim().toLowerCase())
  return wanted !== '' && name === wanted
}

/** Whether an event is on now. It counts from a little before its start. */
export function isOnNow(event: CalendarEvent, now: number): boolean {
  return !lastsForDays(event) && eventStart(event) - EARLY_MS <= now && now <= eventEnd(event)
}

function isWithOthers({ invitees = [] }: CalendarEvent): boolean {
  return (
    invitees.some(({ self, declined }) => self && !declined) &&
    invitees.some(({ email, self, resource }) => email && !self && !resource)
  )
}

function distance(event: CalendarEvent, now: number): number {
  return Math.abs(eventStart(event) - now) + (eventEnd(event) - now <= ENDING_SOON_MS ? DAY_MS : 0)
}
