// Lists the calendars of the user's Google account. The user chooses which of them are read in addition to the main
// one.

import type { CalendarChoice } from '../../shared/contract/calendar.ts'
import { onlyText, record } from '../../shared/untrusted.ts'
import { getGoogleCalendars } from '../foundation/settings.ts'
import { mcpToolCall } from '../service/tool-client.ts'

const FRESH_MS = 24 * 60 * 60 * 1000
const TIMEOUT_MS = 20_000
const MOST_CALENDARS = 30

interface GoogleCalendar {
  id: string
  name: string
  primary: boolean
}

/** The main calendar, with the id that Google accepts while its own is not known. */
const MAIN: GoogleCalendar = { id: 'primary', name: 'My calendar', primary: true }

let listed: { at: number; calendars: GoogleCalendar[] } | null = null

/** Returns the main calendar and those that the user has added. */
export async function calendarsToRead(): Promise<GoogleCalendar[]> {
  const all = await googleCalendars()
  const chosen = getGoogleCalendars()
  const main = all.find(({ primary }) => primary) ?? MAIN
  return [main, ...all.filter((calendar) => calendar !== main && chosen.includes(calendar.id))]
}

async function googleCalendars(): Promise<GoogleCalendar[]> {
  if (listed && Date.now() - listed.at < FRESH_MS) return listed.calendars
  try {
    const reply = await mcpToolCall('ombrel__call', CALENDAR_LIST, TIMEOUT_MS)
    const { items } = record(JSON.parse(reply.text))
    if (reply.isError || !Array.isArray(items)) return []
    const calendars = items.flatMap(asCalendar).sort((a, b) => Number(b.primary) - Number(a.primary))
    listed = { at: Date.now(), calendars: calendars.length > 0 ? calendars.slice(0, MOST_CALENDARS) : [MAIN] }
    return listed.calendars
  } catch {
    // Without the list, the main calendar can still be read.
    return []
  }
}

const CALENDAR_LIST = {
  skill_id: 'gws',
  tool_name: 'run',
  arguments: {
    service: 'calendar',
    resource: 'calendarList',
    method: 'list',
    params: {
      fields: 'items(id,summary,summaryOverride,selected,primary,accessRole)',
      maxResults: 50,
    },
  },
}

function asCalendar(item: unknown): GoogleCalendar[] {
  const { id, summary, summaryOverride, selected, primary } = record(item)
  if (typeof id !== 'string' || selected === false) return []
  if (primary === true) return [{ ...MAIN, id }]
  return [{ id, name: onlyText(summaryOverride) || onlyText(summary) || id, primary: false }]
}

/** Returns the calendars for the user to choose from, and asks Google again for them. */
export async function freshGoogleCalendarChoices(): Promise<CalendarChoice[]> {
  listed = null
  return googleCalendarChoices()
}

/** Returns the calendars for the user to choose from; empty when Google has not listed them yet. */
export async function googleCalendarChoices(): Promise<CalendarChoice[]> {
  await googleCalendars()
  const chosen = getGoogleCalendars()
  return (listed?.calendars ?? []).map((calendar) => ({
    ...calendar,
    on: calendar.primary || chosen.includes(calendar.id),
  }))
}
