// The calendars at Google. The main calendar has the same events as Apple Calendar.

import { account } from '../local-service/account.ts'
import {
  attendeesOf,
  type CalendarEvent,
  eventsOf,
  eventsWithin,
  lastHalfHour,
  onNow,
  ownEvents,
} from '../local-service/skills/calendar.ts'

const TEAM = 'team@northpine.example'

const teamEvents = () =>
  eventsOf([
    { conversation: onNow, daysAhead: 0, at: lastHalfHour, minutes: 60 },
    { summary: 'Team breakfast', daysAhead: 1, at: 9 * 60, minutes: 60, location: 'Kitchen' },
    { summary: 'Office closed', daysAhead: 2 },
  ])

export function calendarList(me: string) {
  const main = { id: me, summary: 'Calendar', primary: true, accessRole: 'owner' }
  return { items: [main, { id: TEAM, summary: 'Northpine team', selected: true, accessRole: 'reader' }] }
}

export function eventList({ calendarId, timeMin, timeMax }: Record<string, unknown>, me: string) {
  const events = calendarId === TEAM ? teamEvents() : ownEvents()
  const [from, until] = [timeMin, timeMax].map((time) => Date.parse(String(time))) as [number, number]
  return { items: eventsWithin(events, from, until).map((event) => asGoogle(event, me)) }
}

function asGoogle(
  { uid, summary, start_date, end_date, all_day, location, url, status }: CalendarEvent,
  me: string,
) {
  const moment = (time: string) => (all_day ? { date: time } : { dateTime: time })
  const own = account()?.email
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
      email: email === own ? me : email,
      self: email === own,
      responseStatus: 'accepted',
    })),
  }
}
