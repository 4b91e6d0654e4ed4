// The calendars from which events can be read. To add one, add its name to `CALENDAR_NAMES` and its record here.

import type { CalendarEvent } from '../../shared/contract/calendar.ts'
import { CALENDAR_NAMES, type LinkedCalendar } from '../../shared/linked-calendars.ts'
import { withAppleAnswers, withAppleAttendees } from './apple-attendees.ts'
import { askCalendar, type FoundEvents } from './ask-calendar.ts'
import { googleEvents } from './google-events.ts'

interface EventSource {
  name: string
  /** Matches a message of the user that asks for this calendar. */
  mention: RegExp
  /** Returns the events of the next days. */
  read(days: number): Promise<FoundEvents>
  /**
   * Adds the invitees to those events that are on now. Only calendars that list their events without invitees need
   * this.
   */
  addPeople?(events: CalendarEvent[], now: number): Promise<CalendarEvent[]>
  /** For the same calendars: marks the events whose invitations the user has not answered. */
  addAnswers?(events: CalendarEvent[]): Promise<CalendarEvent[]>
}

export const EVENT_SOURCES: Record<LinkedCalendar, EventSource> = {
  apple: {
    name: CALENDAR_NAMES.apple.en,
    mention: /\b(?:apple|icloud)\b|苹果/i,
    read: (days) => askCalendar('apple-calendar', 'list_upcoming', { days }),
    addPeople: withAppleAttendees,
    addAnswers: withAppleAnswers,
  },
  google: {
    name: CALENDAR_NAMES.google.en,
    mention: /google|谷歌/i,
    read: googleEvents,
  },
}
