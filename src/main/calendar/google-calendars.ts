// Lists the calendars of the user's Google account. The user chooses which of them are read in addition to the main
// one.

import type { CalendarChoice } from '../../shared/contract/calendar.ts'
import { onlyText, record } from '../../shared/untrusted.ts'
import { readSetting } from '../foundation/settings.ts'
import { presentSignIn } from '../google/service-checks.ts'
import { mcpToolCall } from '../service/tool-client.ts'

const FRESH_MS = 24 * 60 * 60 * 1000
const TIMEOUT_MS = 20_000
const MOST_CALENDARS = 30

export interface GoogleCalendar {
  /** For the calendar of a person, this is their address. */
  id: string
  name: string
  primary: boolean
  /** The main calendar, or another one that the user has created. */
  isOwn: boolean
}

/** The main calendar, with the id that Google accepts while its own is not known. */
const MAIN: GoogleCalendar = { id: 'primary', name: 'My calendar', primary: true, isOwn: true }

/** Whether a calendar belongs to no person, but to a team, for example. The id of a person's main calendar is their address. */
export const isGroupCalendar = (id: string) => id.endsWith('.calendar.google.com')

/** The calendars that Google has listed, and the sign-in to which they belong. */
let listed: { signIn: string; at: number; calendars: GoogleCalendar[] } | null = null

/** Returns the main calendar and those that the user has added. */
export async function calendarsToRead(): Promise<GoogleCalendar[]> {
  const all = await googleCalendars()
  const chosen = readSetting('calendar').googleCalendars
  const main = all.find(({ primary }) => primary) ?? MAIN
  return [main, ...all.filter((calendar) => calendar !== main && chosen.includes(calendar.id))]
}

async function googleCalendars(): Promise<GoogleCalendar[]> {
  const signIn = presentSignIn()
  if (listed?.signIn === signIn && Date.now() - listed.at < FRESH_MS) return listed.calendars
  try {
    const reply = await mcpToolCall('ombrel__call', CALENDAR_LIST, TIMEOUT_MS)
    const { items } = record(JSON.parse(reply.text))
    if (reply.isError || !Array.isArray(items)) return []
    const found = items.flatMap(asCalendar).sort((a, b) => Number(b.primary) - Number(a.primary))
    const calendars = found.length > 0 ? found.slice(0, MOST_CALENDARS) : [MAIN]
    listed = { signIn, at: Date.now(), calendars }
    return calendars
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
  const { id, summary, summaryOverride, selected, primary, accessRole } = record(item)
  if (typeof id !== 'string') return []
  // Its id is the user's address, even if they have hidden it in Google's list.
  if (primary === true) return [{ ...MAIN, id }]
  if (selected === false) return []
  const name = onlyText(summaryOverride) || onlyText(summary) || id
  // A colleague who lets the user change everything in their calendar makes them its owner too.
  return [{ id, name, primary: false, isOwn: accessRole === 'owner' && isGroupCalendar(id) }]
}

/** Returns the calendars for the user to choose from, and asks Google again for them. */
export async function freshGoogleCalendarChoices(): Promise<CalendarChoice[]> {
  listed = null
  return googleCalendarChoices()
}

/** Returns the calendars for the user to choose from; empty when Google has not listed them yet. */
export async function googleCalendarChoices(): Promise<CalendarChoice[]> {
  await googleCalendars()
  const chosen = readSetting('calendar').googleCalendars
  const calendars = listed?.signIn === presentSignIn() ? listed.calendars : []
  return calendars.map(({ id, name, primary }) => ({
    ...{ id, name, primary },
    on: primary || chosen.includes(id),
  }))
}
