import { randomUUID } from 'node:crypto'
import { listConversations, workday } from '../../conversations.ts'
import { say } from '../../machine-language.ts'
import { account } from '../account.ts'
import { inStandIn, readJson, writeWhole } from '../data-folder.ts'
import type { Skill } from './skill.ts'

export interface CalendarEvent {
  uid: string
  summary: string
  start_date: string
  end_date: string
  all_day: boolean
  location?: string
  url?: string
  status: string
}

interface Planned {
  /** The sample meeting that this event is for, whose people are invited. Absent for the user's private appointments. */
  conversation?: string
  summary?: string
  /** How many working days from today the event is. */
  daysAhead: number
  /** When the event starts, in minutes since midnight. If absent, it takes the whole day. */
  at?: number
  minutes?: number
  location?: string
  url?: string
}

const DAY_MS = 86_400_000

const firstMeetingFile = () => inStandIn('first-meeting.json')

/**
 * When the first meeting of today begins, in minutes since midnight. It is taking place when somebody first looks into the calendar,
 * and stays where it is for the rest of the day.
 */
export function firstMeetingAt(): number {
  const now = new Date()
  const day = localDay(now)
  const stored = readJson<{ day: string; at: number }>(firstMeetingFile())
  if (stored?.day === day) return stored.at
  const at = now.getHours() * 60 + (now.getMinutes() < 30 ? 0 : 30)
  writeWhole(firstMeetingFile(), JSON.stringify({ day, at }))
  return at
}

/** Zoom's own page for trying whether calls work. An invented address might belong to somebody's meeting. */
const TEST_CALL = 'https://zoom.us/test'

/** The conversation that the environment chooses for all recordings. It is then also the meeting that is taking place now. */
const always = process.env.OMBREL_STAND_IN_CONVERSATION
export const onNow =
  listConversations().find(({ id }) => id === always)?.id ??
  say({ en: '1-harborline-pilot', zh: '2-lanhai-review' })

const planFrom = (firstAt: number): Planned[] => [
  {
    conversation: onNow,
    daysAhead: 0,
    at: firstAt,
    minutes: 60,
    url: TEST_CALL,
  },
  {
    conversation: '5-one-on-one-lena',
    daysAhead: 0,
    at: firstAt + 120,
    minutes: 30,
    location: say({ en: 'Kitchen', zh: '茶水间' }),
  },
  {
    conversation: '3-gate-outage',
    daysAhead: 1,
    at: 10 * 60,
    minutes: 45,
    location: 'Lighthouse',
  },
  {
    summary: say({ en: 'Dentist', zh: '看牙医' }),
    daysAhead: 1,
    at: 16 * 60 + 30,
    minutes: 45,
    location: say({ en: 'Linden Street 12', zh: '南京西路 12 号' }),
  },
  { conversation: '2-lanhai-review', daysAhead: 2, at: 9 * 60, minutes: 60 },
  { conversation: '7-first-call-brightwater', daysAhead: 3, at: 11 * 60, minutes: 30 },
  { summary: say({ en: 'Depot day in Rotterdam', zh: '宁波仓库开放日' }), daysAhead: 4 },
  { conversation: '4-shanghai-sync', daysAhead: 5, at: 8 * 60 + 30, minutes: 45 },
]

const createdFile = () => inStandIn('calendar.json')

/** The user's events: the sample events and those that were added later. */
export function ownEvents(): CalendarEvent[] {
  return [...eventsOf(planFrom(firstMeetingAt())), ...(readJson<CalendarEvent[]>(createdFile()) ?? [])]
}

export function eventsOf(plan: Planned[]): CalendarEvent[] {
  const samples = new Map(listConversations().map((one) => [one.id, one.title]))
  return plan.map(({ conversation, summary, daysAhead, at, minutes = 0, location, url }) => {
    const start = workday(daysAhead)
    start.setHours(0, at ?? 0, 0, 0)
    const end = new Date(start.getTime() + (at === undefined ? DAY_MS : minutes * 60_000))
    const shown = (time: Date) => (at === undefined ? localDay(time) : time.toISOString())
    return {
      uid: `${conversation ?? summary}@${localDay(start)}`,
      summary: (conversation && samples.get(conversation)) ?? summary ?? '',
      start_date: shown(start),
      end_date: shown(end),
      all_day: at === undefined,
      location,
      url,
      status: 'confirmed',
    }
  })
}

/** The events that are at least partly in a period of time, in their order. */
export function eventsWithin(events: CalendarEvent[], from: number, until: number): CalendarEvent[] {
  return events
    .filter((event) => Date.parse(event.end_date) > from && Date.parse(event.start_date) < until)
    .sort((a, b) => a.start_date.localeCompare(b.start_date))
}

function localDay(time: Date): string {
  return time.toLocaleDateString('sv-SE')
}

export function attendeesOf(uid: string) {
  const conversation = listConversations().find((one) => uid.startsWith(`${one.id}@`))
  const me = account()
  return [...(conversation && me ? [me] : []), ...(conversation?.people ?? [])].map(({ name, email }) => ({
    display_name: name,
    email,
    participation_status: 'accepted',
  }))
}

export const calendar: Skill = {
  id: 'apple-calendar',
  name: 'Apple Calendar',
  tools: {
    list_upcoming: {
      about: 'Events of the next days. Arguments: days.',
      run: ({ days }) => {
        const now = Date.now()
        return { events: eventsWithin(ownEvents(), now, now + (Number(days) || 7) * DAY_MS) }
      },
    },
    list_attendees: {
      about: 'Who is invited to an event. Arguments: event_uid.',
      run: ({ event_uid }) => ({ attendees: attendeesOf(String(event_uid)) }),
    },
    create_event: {
      about: 'Puts an event into the calendar. Arguments: title, start, end, location, notes.',
      run: ({ title, summary, start, start_date, end, end_date, location }) => {
        const begins = String(start ?? start_date ?? '')
        if (Number.isNaN(Date.parse(begins))) throw new Error('The event needs a start time.')
        const event = {
          uid: randomUUID(),
          summary: String(title ?? summary ?? 'New event'),
          start_date: begins,
          end_date: String(end ?? end_date ?? new Date(Date.parse(begins) + 3_600_000).toISOString()),
          all_day: !begins.includes('T'),
          location: location as string | undefined,
          status: 'confirmed',
        }
        const created = readJson<CalendarEvent[]>(createdFile()) ?? []
        writeWhole(createdFile(), JSON.stringify([...created, event], null, 2))
        return { created: event }
      },
    },
  },
}
