// The calendars of the user's Google account, of which they choose those that count beside the main one.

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

/** As Google calls the main calendar while its own id is unknown. */
const MAIN: GoogleCalendar = { id: 'primary', name: 'My calendar', primary: true }

let listed: { at: number; calendars: GoogleCalendar[] } | null = null

/** The main calendar and those that the user added. */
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
    // The main calendar can be read without the list.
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

/** What the calendar chooser shows, asked of Google anew. */
export async function freshGoogleCalendarChoices(): Promise<CalendarChoice[]> {
  listed = null
  return googleCalendarChoices()
}

/** Empty when Google never told its calendars. */
export async function googleCalendarChoices(): Promise<CalendarChoice[]> {
  await googleCalendars()
  const chosen = getGoogleCalendars()
  return (listed?.calendars ?? []).map((calendar) => ({
    ...calendar,
    on: calendar.primary || chosen.includes(calendar.id),
  }))
}
