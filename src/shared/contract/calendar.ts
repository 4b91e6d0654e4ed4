// The calendar, and the banner, which offers to record events and calls and shows what needs the user.

import type { LinkedCalendar } from '../linked-calendars.ts'
import type { Invitee } from '../meetings/invitees.ts'

export type BannerPayload =
  | { kind: 'meeting'; app: string }
  | { kind: 'reminder'; title: string; text: string }
  | { kind: 'calendar'; title: string; participants: string[]; meetingUrl?: string }
  /** The recording will end by itself at this time, because nobody speaks. */
  | { kind: 'silence'; title: string; endsAt: number }
  /** The recording has ended by itself. */
  | { kind: 'ended'; meetingId: string; title: string }
  | { kind: 'notes'; meetingId: string; title: string; count: number }

export interface CalendarEvent {
  id?: string
  title: string
  /** A date and time with its offset, or a bare date for a whole day. */
  startISO: string
  endISO?: string
  location?: string
  meetingUrl?: string
  allDay: boolean
  /** The attendees' names, or addresses where the name is unknown. */
  attendees?: string[]
  invitees?: Invitee[]
  /** Present only if several calendars are read. */
  calendarName?: string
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
  /** A sentence for the user, or "not_connected". */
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
  'banner:info': () => BannerPayload
  'banner:openChat': () => void
  'banner:openNotes': () => void
  'banner:start': () => StartResult
  'banner:dismiss': () => void
  /** The card's time is over. Returns false if the user was away: then the time begins again, now that they are back. */
  'banner:expire': () => boolean
  'calendar:getSource': () => CalendarSource
  'calendar:setSource': (input: { source: CalendarSource }) => CalendarSource
  'calendar:upcoming': () => UpcomingResult
  'calendar:refresh': () => UpcomingResult
  'calendar:calendars': () => CalendarChoice[]
  'calendar:setCalendars': (ids: string[]) => CalendarChoice[]
  'calendar:record': (input: { title: string; meetingUrl?: string }) => StartResult
}

export interface BannerEvents {
  'banner:payload': [payload: BannerPayload]
}
