// Reads the answers of calendars, which come in three forms: Google's own list, a list of simple records, or lines of
// text.

import type { CalendarEvent } from '../../shared/contract/calendar.ts'
import { shiftDay } from '../../shared/dates/days.ts'
import { byStart } from '../../shared/dates/event-times.ts'
import { withoutMailFilters } from '../../shared/link-hosts.ts'
import { callService } from '../../shared/meetings/call-apps.ts'
import { normalizeInvitees } from '../../shared/meetings/invitees.ts'
import { UNTITLED_EVENT } from '../../shared/meetings/meeting-titles.ts'
import { clip } from '../../shared/text.ts'
import { list, onlyText, parsedJson, record, trimmed } from '../../shared/untrusted.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'

const ERROR_CHARS = 160
const MOST_ATTENDEES = 20

const STILL_STARTING = {
  en: "Ombrel's helper is still starting — this fills in by itself in a few seconds.",
  zh: 'Ombrel 的助手还在启动——几秒后这里会自动显示。',
}

/**
 * The events in an answer, or a sentence about the error. `unparsed` means that nothing in the answer looks like an
 * event.
 */
export type CalendarAnswer = { events: CalendarEvent[]; unparsed?: true } | { error: string }

export function readAnswer(answer: string): CalendarAnswer {
  const value = parsedJson(answer)
  const { error, items, events } = record(value)
  if (typeof error === 'string') return { error: friendlyError(error) }
  const entries = Array.isArray(items) ? items.map(flattened) : Array.isArray(events) ? events : value
  if (Array.isArray(entries)) return { events: withEndsAfter(entries.flatMap(asEvent)).sort(byStart) }
  const lines = answer.split('\n').flatMap(eventInLine).sort(byStart)
  return lines.length > 0 ? { events: lines } : { events: [], unparsed: true }
}

/**
 * For whole days, most calendars give the day after the last one as the end, but some the last one itself. They show that by an event
 * of a single day.
 */
function withEndsAfter(events: CalendarEvent[]): CalendarEvent[] {
  const isDay = (event: CalendarEvent) => event.allDay && /^\d{4}-\d{2}-\d{2}$/.test(event.endISO ?? '')
  if (!events.some((event) => isDay(event) && event.endISO === event.startISO)) return events
  return events.map((event) => (isDay(event) ? { ...event, endISO: shiftDay(event.endISO!, 1) } : event))
}

/** Turns an entry of Google's list into a simple record. The record is empty when the user doesn't attend the event. */
function flattened(item: unknown): Record<string, unknown> {
  const entry = record(item)
  if (!isAttended(entry)) return {}
  const { id, summary, start, end, location, description, status, hangoutLink, htmlLink, attendees } = entry
  return {
    id,
    summary,
    start: timeOf(start),
    end: timeOf(end),
    location,
    description,
    status,
    url: hangoutLink || htmlLink,
    attendees,
  }
}

function isAttended({ eventType, attendees, start, end }: Record<string, unknown>): boolean {
  // Google also lists working locations, absences and focus time as entries.
  if (eventType && typeof eventType === 'string' && eventType !== 'default') return false
  const own = list(attendees)
    .map(record)
    .find(({ self }) => self === true)
  if (own?.responseStatus === 'declined') return false
  const [from, to] = [timeOf(start) ?? '', timeOf(end) ?? '']
  // An entry without any length only marks a time, such as a deadline.
  return !(from.includes('T') && Date.parse(to) <= Date.parse(from))
}

function timeOf(moment: unknown): string | undefined {
  const { dateTime, date } = record(moment)
  return firstText(dateTime, date)
}

function asEvent(entry: unknown): CalendarEvent[] {
  const event = record(entry)
  const startISO = firstText(event.start_date, event.start, event.startISO)
  if (!startISO || event.status === 'cancelled') return []
  const isAllDay = [event.all_day, event.allDay].find((value) => typeof value === 'boolean')
  const attendees = list(event.attendees).flatMap(nameOf).slice(0, MOST_ATTENDEES)
  const invitees = normalizeInvitees(event.attendees)
  return [
    {
      id: firstText(event.uid, event.id),
      title: firstText(event.summary, event.title) ?? UNTITLED_EVENT,
      startISO,
      endISO: firstText(event.end_date, event.end),
      location: firstText(event.location),
      meetingUrl: meetingLink([event.url, event.location, event.description].map(onlyText).join('\n')),
      allDay: isAllDay ?? !startISO.includes('T'),
      ...(attendees.length > 0 && { attendees }),
      ...(invitees.length > 0 && { invitees }),
    },
  ]
}

function nameOf(attendee: unknown): string[] {
  const { displayName, display_name, name, email } = record(attendee)
  const shown = firstText(attendee, displayName, display_name, name, email)
  return shown ? [shown] : []
}

/** Returns the first of the values that is a text and not empty. */
function firstText(...values: unknown[]): string | undefined {
  return values.map(trimmed).find(Boolean)
}

const STAMP = /\d{4}-\d{2}-\d{2}(?:[T ]\d{2}:\d{2}(?::\d{2}(?:\.\d+)?)?(?:Z|[+-]\d{2}:?\d{2})?)?/g
const LINK = /https?:\/\/[^\s<>"')\]]+/gi

function eventInLine(line: string): CalendarEvent[] {
  const [start, end] = [...line.matchAll(STAMP)].map(([stamp]) => stamp.replace(' ', 'T'))
  const title = line
    .replace(STAMP, ' ')
    .replace(LINK, '')
    .replace(/^[\s\-–—*•·:|,@]+|(?<![\s\-–—*•·:|,@])[\s\-–—*•·:|,@]+$/g, '')
    .replace(/\s+/g, ' ')
  if (!start || !title) return []
  return [
    { title, startISO: start, endISO: end, meetingUrl: meetingLink(line), allDay: !start.includes('T') },
  ]
}

function meetingLink(text: string): string | undefined {
  return text
    .match(LINK)
    ?.map((link) => withoutMailFilters(link))
    .find(callService)
}

/** Whether a message says that the skill is missing, which is so when the local service has just started. */
export function isNotReady(message: string): boolean {
  return /Skill '[^']*' not found|ombrel__use/i.test(message)
}

/** Google lets a sign-in expire, or the user has not allowed Ombrel to read the calendar. Both need a new sign-in. */
const REFUSED = /invalid_grant|\bexpired\b|authError|insufficient.{0,30}(?:scope|permission)/i

/** Returns a sentence for the user, or a code for which pages offer a way on: to connect a calendar, or to sign in again. */
export function friendlyError(message: string): string {
  if (isNotReady(message)) return STILL_STARTING[resolveUiLanguage()]
  if (REFUSED.test(message)) return 'expired'
  if (/not connected|isn't connected|connect it at|not authorized|sign[ -]in|logged in/i.test(message)) {
    return 'not_connected'
  }
  const line = message.split('\n').find((text) => text.trim()) ?? ''
  const reason = line
    .trim()
    .replace(/^Error:/i, '')
    .replace(/Expected parameters.*/, '')
    .trim()
  return clip(reason || 'Unknown error', ERROR_CHARS)
}

/** Returns the message of a refused call, which may be wrapped in JSON. */
export function refusal(answer: string): string {
  const { error } = record(parsedJson(answer))
  const { message } = record(error)
  return firstText(error, message) ?? (error && typeof error === 'object' ? JSON.stringify(error) : answer)
}
