// What is on the user's calendar in the coming days, whichever calendar they chose.

import type { CalendarChoice, CalendarSource, UpcomingResult } from '../../shared/contract/calendar.ts'
import { isLinkedCalendar } from '../../shared/linked-calendars.ts'
import { getCalendarSource, setCalendarSource, setGoogleCalendars } from '../foundation/settings.ts'
import { EVENT_SOURCES } from './event-sources.ts'
import { googleCalendarChoices } from './google-calendars.ts'

const LOOKAHEAD_DAYS = 7
const MOST_DAYS = 60
const FRESH_MS = 5 * 60 * 1000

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
  return { source, ...(await EVENT_SOURCES[source].read(days)) }
}

/** Returns the source that counts now: "off" for an unknown one. */
export function setSource(source: string): CalendarSource {
  setCalendarSource(isLinkedCalendar(source) ? source : 'off')
  known = new Map()
  return getCalendarSource()
}

/** Chooses the calendars that are read beside the main one. */
export async function setChosenCalendars(ids: string[]): Promise<CalendarChoice[]> {
  setGoogleCalendars([...new Set(ids.filter((id) => id))])
  known = new Map()
  return googleCalendarChoices()
}
