import type { CalendarEvent } from '../../shared/contract/calendar.ts'
import { byStart, eventStart } from '../../shared/dates/event-times.ts'
import { userHasNotAnswered } from '../../shared/meetings/invitees.ts'
import { askCalendar, type FoundEvents } from './ask-calendar.ts'
import { calendarsToRead } from './google-calendars.ts'

const DAY_MS = 24 * 60 * 60 * 1000

/** Returns the events of all chosen calendars. An event that is in several of them is returned once. */
export async function googleEvents(days: number): Promise<FoundEvents> {
  const calendars = await calendarsToRead()
  const results = await Promise.all(calendars.map(({ id }) => eventsOf(id, days)))
  // When the main calendar can't be read, the error is returned: the events of the others alone would look complete,
  // but the most important ones would be missing.
  if (results[0]!.error) return results[0]!

  const distinct = new Map<string, CalendarEvent>()
  for (const [index, { events }] of results.entries()) {
    const calendar = calendars.length > 1 ? { calendarName: calendars[index]!.name } : {}
    for (const event of events) {
      if (hasDeclined(event, calendars[0]!.id)) continue
      // The events are compared by their moment, since each calendar writes the time in its own time zone.
      const key = `${eventStart(event)}|${event.title}`
      const known = distinct.get(key)
      // A stranger's invitation may have the title and the time of a meeting. The one that the user has answered counts.
      const isUsers = userHasNotAnswered(known?.invitees) && !userHasNotAnswered(event.invitees)
      if (!known || isUsers) distinct.set(key, { ...event, ...calendar })
    }
  }
  const isUnparsed = results.some(({ unparsed }) => unparsed)
  return {
    events: [...distinct.values()].sort(byStart),
    ...(isUnparsed && { unparsed: true }),
  }
}

/**
 * Whether the user has declined an event that another of the calendars also lists. The id of the main calendar is the user's
 * address.
 */
function hasDeclined({ invitees = [] }: CalendarEvent, address: string): boolean {
  return invitees.some(({ email, declined }) => declined && email === address.toLowerCase())
}

function eventsOf(calendarId: string, days: number): Promise<FoundEvents> {
  const now = Date.now()
  const params = {
    calendarId,
    timeMin: new Date(now).toISOString(),
    timeMax: new Date(now + days * DAY_MS).toISOString(),
    singleEvents: true,
    orderBy: 'startTime',
    maxResults: Math.min(2500, Math.max(100, days * 15)),
  }
  return askCalendar('gws', 'run', {
    service: 'calendar',
    resource: 'events',
    method: 'list',
    params,
  })
}
