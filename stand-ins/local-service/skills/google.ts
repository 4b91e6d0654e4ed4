// The skill for Google Workspace. Only the calendars work, and answer in the form of Google's interface. The main calendar has
// the same events as Apple Calendar.

import { account } from '../account.ts'
import {
  attendeesOf,
  type CalendarEvent,
  eventsOf,
  eventsWithin,
  lastHalfHour,
  onNow,
  ownEvents,
} from './calendar.ts'
import type { Skill } from './skill.ts'

const TEAM = 'team@northpine.example'

const teamEvents = () =>
  eventsOf([
    { conversation: onNow, daysAhead: 0, at: lastHalfHour, minutes: 60 },
    { summary: 'Team breakfast', daysAhead: 1, at: 9 * 60, minutes: 60, location: 'Kitchen' },
    { summary: 'Office closed', daysAhead: 2 },
  ])

function calendarList() {
  const main = { id: account()?.email ?? 'primary', summary: 'Calendar', primary: true, accessRole: 'owner' }
  return { items: [main, { id: TEAM, summary: 'Northpine team', selected: true, accessRole: 'reader' }] }
}

function eventList({ calendarId, timeMin, timeMax }: Record<string, unknown>) {
  const events = calendarId === TEAM ? teamEvents() : ownEvents()
  const [from, until] = [timeMin, timeMax].map((time) => Date.parse(String(time))) as [number, number]
  return { items: eventsWithin(events, from, until).map(asGoogle) }
}

function asGoogle({ uid, summary, start_date, end_date, all_day, location, url, status }: CalendarEvent) {
  const moment = (time: string) => (all_day ? { date: time } : { dateTime: time })
  const me = account()?.email
  return {
    id: uid,
    summary,
    status,
    start: moment(start_date),
    end: moment(end_date),
    location,
    hangoutLink: url,
    attendees: attendeesOf(uid).map(({ display_name, email }) => ({
      displayName: display_name,
      email,
      self: email === me,
      responseStatus: 'accepted',
    })),
  }
}

export const google: Skill = {
  id: 'gws',
  name: 'Google Workspace',
  tools: {
    run: {
      about: "Calls Google's interface. Arguments: service, resource, method, params.",
      run: ({ service, resource, method, params }) => {
        const call = `${service} ${resource} ${method}`
        if (call === 'calendar calendarList list') return calendarList()
        if (call === 'calendar events list') return eventList((params ?? {}) as Record<string, unknown>)
        throw new Error(`Only calendars can be read here, not "${call}".`)
      },
    },
  },
}
