// Returns the user's events of the next days, from the calendar that they have chosen.

import type { CalendarChoice, CalendarSource, UpcomingResult } from '../../shared/contract/calendar.ts'
import { isLinkedCalendar } from '../../shared/linked-calendars.ts'
import { getCalendarSource, setCalendarSource, setGoogleCalendars } from '../foundation/settings.ts'
import { EVENT_SOURCES } from './event-sources.ts'
import { googleCalendarChoices } from './google-calendars.ts'

const LOOKAHEAD_DAYS = 7
const MOST_DAYS = 60
const FRESH_MS = 5 * 60 * 1000

/**
 * The latest answers. After a change of the settings, this map is replaced and not just emptied, so that an answer that
 * was asked for before the change ends up in the old one.
 */
let known = new Map<CalendarSource, { at: number; result: UpcomingResult }>()

/**
 * Returns the events of the next seven days. An answer is used again for five minutes, or for `maxAgeMs` if that is
 * longer.
 */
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

/** Returns the events of up to sixty days, and always asks the calendar again. */
export async function fetchEvents(days: number): Promise<UpcomingResult> {
  return fetchSource(getCalendarSource(), Math.min(MOST_DAYS, Math.max(1, Math.trunc(days))))
}

async function fetchSource(source: CalendarSource, days: number): Promise<UpcomingResult> {
  if (source === 'off') return { source, events: [] }
  return { source, ...(await EVENT_SOURCES[source].read(days)) }
}

/** Chooses the calendar that is read, and returns the choice, which is "off" for an unknown calendar. */
export function setSource(source: string): CalendarSource {
  setCalendarSource(isLinkedCalendar(source) ? source : 'off')
  known = new Map()
  return getCalendarSource()
}

/** Chooses the Google calendars that are read in addition to the main one. */
export async function setChosenCalendars(ids: string[]): Promise<CalendarChoice[]> {
  setGoogleCalendars([...new Set(ids.filter((id) => id))])
  known = new Map()
  return googleCalendarChoices()
}
