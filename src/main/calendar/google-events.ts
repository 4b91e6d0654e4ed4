import { clamp } from '../../shared/clamp.ts'
import type { CalendarEvent } from '../../shared/contract/calendar.ts'
import { byStart } from '../../shared/dates/event-times.ts'
import { type Invitee, userHasDeclined } from '../../shared/meetings/invitees.ts'
import { askCalendar, type FoundEvents } from './ask-calendar.ts'
import { withoutCopies } from './event-copies.ts'
import { calendarsToRead, type GoogleCalendar, isGroupCalendar } from './google-calendars.ts'

const DAY_MS = 24 * 60 * 60 * 1000

/** Returns the events of all chosen calendars. */
export async function googleEvents(days: number): Promise<FoundEvents> {
  const calendars = await calendarsToRead()
  const results = await Promise.all(calendars.map(({ id }) => eventsOf(id, days)))
  // When the main calendar can't be read, the error is returned: the events of the others alone would look complete,
  // but the most important ones would be missing.
  if (results[0]!.error) return results[0]!

  const address = calendars[0]!.id.toLowerCase()
  const events = calendars.flatMap((calendar, index) =>
    results[index]!.events.map((event) => ({
      ...(calendar.primary ? event : asTheUsers(event, calendar, address)),
      ...(calendars.length > 1 && { calendarName: calendar.name }),
    })),
  )
  const isUnparsed = results.some(({ unparsed }) => unparsed)
  return {
    events: withoutCopies(events.filter(({ invitees }) => !userHasDeclined(invitees))).sort(byStart),
    ...(isUnparsed && { unparsed: true }),
  }
}

/**
 * Says what an event of a calendar other than the main one is to the user. Google marks the owner of the calendar as
 * "self" there, so the user is only recognised by their address, which is the id of their main calendar.
 */
function asTheUsers(event: CalendarEvent, { id, isOwn }: GoogleCalendar, address: string): CalendarEvent {
  const { invitees: invited = [], ...plain } = event
  const invitees = invited
    // A calendar that the user has created may be a guest of its own events.
    .filter(({ email }) => !isOwn || email !== id.toLowerCase())
    .map(
      ({ self: _, ...invitee }): Invitee =>
        invitee.email === address ? { ...invitee, self: true } : invitee,
    )
  const isInvited = invitees.some(({ self }) => self)
  if (isOwn && invitees.length > 0 && !isInvited) invitees.push({ name: '', self: true })
  return {
    ...plain,
    ...(invitees.length > 0 && { invitees }),
    // The user has chosen to see the calendar of a team, whose meetings often have no guests.
    ...(!isGroupCalendar(id) && !isInvited && { isOthers: true }),
  }
}

function eventsOf(calendarId: string, days: number): Promise<FoundEvents> {
  const now = Date.now()
  const params = {
    calendarId,
    timeMin: new Date(now).toISOString(),
    timeMax: new Date(now + days * DAY_MS).toISOString(),
    singleEvents: true,
    orderBy: 'startTime',
    maxResults: clamp(days * 15, 100, 2500),
  }
  return askCalendar('gws', 'run', {
    service: 'calendar',
    resource: 'events',
    method: 'list',
    params,
  })
}
