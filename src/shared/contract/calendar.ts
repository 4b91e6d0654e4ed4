// The calendar, and the banner that offers to record its events and the calls that begin.

import type { LinkedCalendar } from '../linked-calendars.ts'
import type { Invitee } from '../meetings/invitees.ts'

export type BannerPayload =
  | { kind: 'meeting'; app: string }
  | { kind: 'reminder'; title: string; text: string }
  | { kind: 'calendar'; title: string; participants: string[]; meetingUrl?: string }
  /** A recording ends itself at this time, because nobody speaks. */
  | { kind: 'silence'; title: string; endsAt: number }
  /** It has ended itself. */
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
  /** Names, or addresses of those who have none. */
  attendees?: string[]
  invitees?: Invitee[]
  /** Only when several calendars are read. */
  calendarName?: string
}

export type CalendarSource = 'off' | LinkedCalendar

/** A Google calendar that can be read beside the user's main one, which always is. */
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

/** Whether an offered recording has started; a user who called it off needs no message. */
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
  /** The time of the card is over. False when nobody was there to see it: it begins anew, now that somebody is. */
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
