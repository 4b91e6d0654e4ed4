// What is on the user's calendar in the coming days, whichever calendar they chose. Both are read through skills of the
// local service.

import type {
  CalendarChoice,
  CalendarEvent,
  CalendarSource,
  UpcomingResult,
} from '../../shared/contract/calendar.ts'
import { byStart, eventStart } from '../../shared/event-times.ts'
import { errMsg } from '../../shared/text.ts'
import { delay } from '../foundation/delay.ts'
import { getCalendarSource, setCalendarSource, setGoogleCalendars } from '../foundation/settings.ts'
import { mcpToolCall } from '../service/tool-client.ts'
import { friendlyError, isNotReady, readAnswer, refusal } from './calendar-answer.ts'
import { calendarsToRead, googleCalendarChoices } from './google-calendars.ts'

const LOOKAHEAD_DAYS = 7
const MOST_DAYS = 60
const DAY_MS = 24 * 60 * 60 * 1000
const FRESH_MS = 5 * 60 * 1000
const EVENTS_TIMEOUT_MS = 60_000
const NOT_READY_WAIT_MS = 4000

/** Replaced, not emptied: what was asked before a change must not be remembered after it. */
let known = new Map<CalendarSource, { at: number; result: UpcomingResult }>()

/** The next seven days, at most five minutes old or as old as `maxAgeMs` allows. */
export async function getUpcoming(
  refresh = false,
  { maxAgeMs = 0 }: { maxAgeMs?: number } = {},
): Promise<UpcomingResult> {
  const source = getCalendarSource()
  if (refresh) known = new Map()
  const remembered = known
  const last = remembered.get(source)
  if (last && Date.now() - last.at < Math.max(FRESH_MS, maxAgeMs)) return last.result
  const result = await fetchSource(source, LOOKAHEAD_DAYS)
  if (!result.error) remembered.set(source, { at: Date.now(), result })
  return result
}

/** Up to sixty days, always asked anew. */
export async function fetchEvents(days: number): Promise<UpcomingResult> {
  return fetchSource(getCalendarSource(), Math.min(MOST_DAYS, Math.max(1, Math.trunc(days))))
}

async function fetchSource(source: CalendarSource, days: number): Promise<UpcomingResult> {
  if (source === 'off') return { source, events: [] }
  return source === 'google' ? fetchGoogle(days) : fetchApple(days)
}

/** Answers the source that counts now: "off" for an unknown one. */
export function setSource(source: string): CalendarSource {
  setCalendarSource(source === 'apple' || source === 'google' ? source : 'off')
  known = new Map()
  return getCalendarSource()
}

/** Chooses the calendars that are read beside the main one. */
export async function setChosenCalendars(ids: string[]): Promise<CalendarChoice[]> {
  setGoogleCalendars([...new Set(ids.filter((id) => id))])
  known = new Map()
  return googleCalendarChoices()
}

function fetchApple(days: number): Promise<UpcomingResult> {
  return askCalendar('apple', 'apple-calendar', 'list_upcoming', { days })
}

async function fetchGoogle(days: number): Promise<UpcomingResult> {
  const calendars = await calendarsToRead()
  const results = await Promise.all(calendars.map(({ id }) => fetchGoogleCalendar(id, days)))
  // Without the main calendar the answer would look whole and lack what matters most.
  if (results[0]!.error) return results[0]!

  const distinct = new Map<string, CalendarEvent>()
  for (const [index, { events }] of results.entries()) {
    const calendar = calendars.length > 1 ? { calendarName: calendars[index]!.name } : {}
    for (const event of events) {
      // Each calendar writes the time in its own zone.
      const key = `${eventStart(event)}|${event.title}`
      if (!distinct.has(key)) distinct.set(key, { ...event, ...calendar })
    }
  }
  const isUnparsed = results.some(({ unparsed }) => unparsed)
  return {
    source: 'google',
    events: [...distinct.values()].sort(byStart),
    ...(isUnparsed && { unparsed: true }),
  }
}

function fetchGoogleCalendar(calendarId: string, days: number): Promise<UpcomingResult> {
  const now = Date.now()
  const params = {
    calendarId,
    timeMin: new Date(now).toISOString(),
    timeMax: new Date(now + days * DAY_MS).toISOString(),
    singleEvents: true,
    orderBy: 'startTime',
    maxResults: Math.min(2500, Math.max(100, days * 15)),
  }
  return askCalendar('google', 'gws', 'run', {
    service: 'calendar',
    resource: 'events',
    method: 'list',
    params,
  })
}

async function askCalendar(
  source: CalendarSource,
  skill: string,
  tool: string,
  args: Record<string, unknown>,
): Promise<UpcomingResult> {
  const call = { skill_id: skill, tool_name: tool, arguments: args }
  const ask = () => mcpToolCall('ombrel__call', call, EVENTS_TIMEOUT_MS)
  try {
    let reply = await ask()
    if (reply.isError && isNotReady(reply.text)) {
      console.log('[calendar] skill not registered yet — retrying in 4s')
      await delay(NOT_READY_WAIT_MS)
      reply = await ask()
    }
    if (reply.isError) return { source, events: [], error: friendlyError(refusal(reply.text)) }
    return { source, events: [], ...readAnswer(reply.text) }
  } catch (error) {
    return { source, events: [], error: friendlyError(errMsg(error)) }
  }
}
