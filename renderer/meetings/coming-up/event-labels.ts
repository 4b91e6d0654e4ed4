// Finds out what the row of a calendar event says: its service, whether it is about to begin, and whether it is being recorded.

import type { CalendarEvent } from '../../../src/shared/contract/calendar.ts'
import type { ActiveSession } from '../../../src/shared/contract/recording.ts'
import { eventStart } from '../../../src/shared/dates/event-times.ts'
import { callService } from '../../../src/shared/meetings/call-apps.ts'
import { recordingTitle } from '../../../src/shared/meetings/meeting-titles.ts'

const ABOUT_NOW_MS = 15 * 60_000

/** Names the service that a link belongs to, such as "Zoom". */
export function meetingUrlLabel(link: string): string {
  return callService(link) ?? 'Join'
}

/** Whether an event begins within the next quarter of an hour, or began within the last. */
export function isAboutNow({ allDay, startISO }: CalendarEvent, now: Date): boolean {
  return !allDay && Math.abs(Date.parse(startISO) - now.getTime()) <= ABOUT_NOW_MS
}

/**
 * Returns the event that is being recorded. A recording only has the title of its event, which all events of a series share, so the
 * event nearest in time is taken.
 */
export function recordedEvent(
  events: CalendarEvent[],
  { title, startedAt = '' }: Pick<ActiveSession, 'title' | 'startedAt'>,
): CalendarEvent | undefined {
  const lowered = title.trim().toLowerCase()
  const begun = Date.parse(startedAt) || Date.now()
  const distance = (event: CalendarEvent) => Math.abs(eventStart(event) - begun)
  return events
    .filter((event) => recordingTitle(event.title).toLowerCase() === lowered)
    .sort((one, other) => distance(one) - distance(other))[0]
}
