// What a row of the calendar says about its event.

import { callService } from '../../../src/shared/call-services.ts'
import type { CalendarEvent } from '../../../src/shared/contract/calendar.ts'
import { pad2 } from '../../../src/shared/text.ts'

const ABOUT_NOW_MS = 15 * 60_000

/** "9:30 – 10:15 AM"; the start alone without an end, nothing without a start. */
export function timeRange(startISO: string, endISO: string | undefined): string {
  const start = clock(startISO)
  if (!start) return ''
  const end = clock(endISO ?? '')
  if (!end) return `${start.time} ${start.half}`
  const isSameHalf = start.half === end.half
  return `${start.time}${isSameHalf ? '' : ` ${start.half}`} – ${end.time} ${end.half}`
}

function clock(iso: string): { time: string; half: string } | null {
  const date = new Date(iso)
  if (Number.isNaN(date.getTime())) return null
  const hours = date.getHours()
  return { time: `${hours % 12 || 12}:${pad2(date.getMinutes())}`, half: hours < 12 ? 'AM' : 'PM' }
}

export function meetingUrlLabel(link: string): string {
  return callService(link) ?? 'Join'
}

/** Whether it begins or has begun within a quarter of an hour. */
export function isAboutNow({ allDay, startISO }: CalendarEvent, now: Date): boolean {
  return !allDay && Math.abs(Date.parse(startISO) - now.getTime()) <= ABOUT_NOW_MS
}

/** Events have no mark of their recording but its title. */
export function isRecorded(event: CalendarEvent, recordedTitle: string | undefined): boolean {
  const title = recordedTitle?.trim().toLowerCase()
  return !!title && title === event.title.trim().toLowerCase()
}
