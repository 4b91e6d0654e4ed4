// What a row of the calendar says about its event.

import type { CalendarEvent } from '../../../src/shared/contract/calendar.ts'
import type { ActiveSession } from '../../../src/shared/contract/recording.ts'
import { eventStart } from '../../../src/shared/dates/event-times.ts'
import { callService } from '../../../src/shared/meetings/call-services.ts'
import { recordingTitle } from '../../../src/shared/meetings/meeting-titles.ts'

const ABOUT_NOW_MS = 15 * 60_000

export function meetingUrlLabel(link: string): string {
  return callService(link) ?? 'Join'
}

/** Whether it begins or has begun within a quarter of an hour. */
export function isAboutNow({ allDay, startISO }: CalendarEvent, now: Date): boolean {
  return !allDay && Math.abs(Date.parse(startISO) - now.getTime()) <= ABOUT_NOW_MS
}

/** Events have no mark of their recording but its title, which those of a series share: it is the one of that time. */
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
