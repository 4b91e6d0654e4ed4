// Returns the user's events of the next days, from the calendar that they have chosen.

import { clamp } from '../../shared/clamp.ts'
import type {
  CalendarChoice,
  CalendarEvent,
  CalendarSource,
  UpcomingResult,
} from '../../shared/contract/calendar.ts'
import { isLinkedCalendar } from '../../shared/linked-calendars.ts'
import { changeSettings, readSetting } from '../foundation/settings.ts'
import { presentSignIn } from '../google/service-checks.ts'
import { withoutCopies } from './event-copies.ts'
import { EVENT_SOURCES } from './event-sources.ts'
import { googleCalendarChoices } from './google-calendars.ts'

const LOOKAHEAD_DAYS = 7
const MOST_DAYS = 60
const FRESH_MS = 5 * 60 * 1000

/**
 * The latest answers, by the calendar and its account. After a change of the settings, this map is replaced and not just emptied, so
 * that an answer that was asked for before the change ends up in the old one.
 */
let known = new Map<string, { at: number; result: UpcomingResult }>()

interface Freshness {
  /** An answer is used again for five minutes, or for this long if it is longer. */
  maxAgeMs?: number
}

/** Returns the events of the next seven days. */
export async function getUpcoming(refresh = false, freshness: Freshness = {}): Promise<UpcomingResult> {
  const result = await getUpcomingCopies(refresh, freshness)
  return { ...result, events: withoutCopies(result.events) }
}

/** The events of each answer of a calendar, with what the user has answered. */
const answered = new WeakMap<UpcomingResult, Promise<CalendarEvent[]>>()

/**
 * Returns the events of the next seven days, and marks the invitations that the user has not answered. This may take a while, but only
 * once each time the calendar is read.
 */
export async function getAnsweredEvents(): Promise<CalendarEvent[]> {
  const result = await getUpcomingCopies()
  const { source, events } = result
  const addAnswers = source === 'off' ? undefined : EVENT_SOURCES[source].addAnswers
  const marked = answered.get(result) ?? addAnswers?.(events) ?? Promise.resolve(events)
  answered.set(result, marked)
  return withoutCopies(await marked)
}

/** Returns those events of the next seven days that the user attends, and not those of colleagues whose calendars they see. */
export async function getOwnEvents(freshness?: Freshness): Promise<CalendarEvent[]> {
  const { events } = await getUpcoming(false, freshness)
  return events.filter(({ isOthers }) => !isOthers)
}

/**
 * Returns the same events, but one that is in several calendars of the Mac once for each. The Mac has to be asked who
 * is invited, and only this tells the user's meeting from an invitation of a stranger that looks like it.
 */
export async function getUpcomingCopies(
  refresh = false,
  { maxAgeMs = 0 }: Freshness = {},
): Promise<UpcomingResult> {
  const { source } = readSetting('calendar')
  if (refresh) known = new Map()
  const remembered = known
  const account = source === 'google' ? `${source} ${presentSignIn()}` : source
  const last = remembered.get(account)
  if (last && Date.now() - last.at < Math.max(FRESH_MS, maxAgeMs)) return last.result
  const result = await fetchSource(source, LOOKAHEAD_DAYS)
  if (!result.error) remembered.set(account, { at: Date.now(), result })
  return result
}

/** Returns the events of up to sixty days, copies included, and always asks the calendar again. */
export async function fetchEvents(days: number): Promise<UpcomingResult> {
  return fetchSource(readSetting('calendar').source, clamp(Math.trunc(days), 1, MOST_DAYS))
}

async function fetchSource(source: CalendarSource, days: number): Promise<UpcomingResult> {
  if (source === 'off') return { source, events: [] }
  return { source, ...(await EVENT_SOURCES[source].read(days)) }
}

/** Chooses the calendar that is read, and returns the choice, which is "off" for an unknown calendar. */
export function setSource(source: string): CalendarSource {
  changeSettings({ calendar: { source: isLinkedCalendar(source) ? source : 'off' } })
  known = new Map()
  return readSetting('calendar').source
}

/** Chooses the Google calendars that are read in addition to the main one. */
export async function setChosenCalendars(ids: string[]): Promise<CalendarChoice[]> {
  changeSettings({ calendar: { googleCalendars: [...new Set(ids.filter((id) => id))] } })
  known = new Map()
  return googleCalendarChoices()
}
