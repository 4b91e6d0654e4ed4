// The events of the user's calendars.

import type { LinkedCalendar } from '../linked-calendars.ts'
import type { Invitee } from '../meetings/invitees.ts'

export interface CalendarEvent {
  id?: string
  title: string
  /** A date and time with its offset, or a bare date for a whole day. */
  startISO: string
  /** In the same form. The end of whole days is the day after the last one. */
  endISO?: string
  location?: string
  meetingUrl?: string
  allDay: boolean
  /** The attendees' names, or addresses where the name is unknown. */
  attendees?: string[]
  invitees?: Invitee[]
  /** Present only if several calendars are read. */
  calendarName?: string
  /** The event is in the calendar of a colleague, and the user isn't invited. They only want to see it. */
  isOthers?: true
}

export type CalendarSource = 'off' | LinkedCalendar

/** One of the user's Google calendars. The main one is always read, the others as the user chooses. */
export interface CalendarChoice {
  id: string
  name: string
  primary: boolean
  on: boolean
}

export interface UpcomingResult {
  source: CalendarSource
  events: CalendarEvent[]
  /** A sentence for the user, "not_connected", or "expired" when the user has to sign in again. */
  error?: string
  /** The source answered, but no event could be read from it. */
  unparsed?: true
}

/** Whether an offered recording has started. If the user cancelled it, they need no message. */
export interface StartResult {
  ok: boolean
  cancelled?: boolean
  error?: string
}

export interface CalendarRequests {
  'calendar:getSource': () => CalendarSource
  'calendar:setSource': (input: { source: CalendarSource }) => CalendarSource
  'calendar:upcoming': () => UpcomingResult
  'calendar:refresh': () => UpcomingResult
  'calendar:calendars': () => CalendarChoice[]
  'calendar:setCalendars': (ids: string[]) => CalendarChoice[]
  'calendar:record': (input: { title: string; meetingUrl?: string }) => StartResult
}
