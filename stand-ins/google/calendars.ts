// The calendars at Google. The main calendar has the same events as Apple Calendar.

import { account } from '../local-service/account.ts'
import {
  attendeesOf,
  type CalendarEvent,
  eventsOf,
  eventsWithin,
  firstMeetingAt,
  onNow,
  ownEvents,
} from '../local-service/skills/calendar.ts'
import { say } from '../machine-language.ts'

const TEAM = 'team@northpine.example'

const teamEvents = () =>
  eventsOf([
    { conversation: onNow, daysAhead: 0, at: firstMeetingAt(), minutes: 60 },
    {
      summary: say({ en: 'Team breakfast', zh: '团队早餐' }),
      daysAhead: 1,
      at: 9 * 60,
      minutes: 60,
      location: say({ en: 'Kitchen', zh: '茶水间' }),
    },
    { summary: say({ en: 'Office closed', zh: '办公室休息' }), daysAhead: 2 },
  ])

export function calendarList(me: string) {
  const main = { id: me, summary: say({ en: 'Calendar', zh: '日历' }), primary: true, accessRole: 'owner' }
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
