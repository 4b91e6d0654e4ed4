/*
 * Runs the reading of upcoming events from the choice of a source to the merged result, with the
 * local service played by `answer`. A test sets the replies to `POST /mcp`, chooses a source and
 * compares what `getUpcoming` or `fetchEvents` returns; `requests` shows what was asked, and how
 * often. The list of Google calendars outlives a single test, because its module keeps it for as
 * long as the sign-in is the same. Tests that play another list therefore call
 * `freshGoogleCalendarChoices` first, or change the sign-in.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { writeMeta } from '../google/google-account.ts'
import { freshGoogleCalendarChoices } from './google-calendars.ts'
import { fetchEvents, getOwnEvents, getUpcoming, setChosenCalendars, setSource } from './upcoming.ts'

useFreshHome()
useBareDesktop()
useLocalPrograms()
beforeEach(() => {
  // Only `Date` is faked, so that the timers behind requests and `vi.waitFor` run on. The fixed
  // time also settles the expected `timeMin` and `timeMax`, and the age of kept answers grows only
  // when a test advances the clock.
  vi.useFakeTimers({ now: new Date('2026-10-09T08:00:00Z'), toFake: ['Date'] })
  vi.spyOn(console, 'log')
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Wraps a text as the result of a tool call. A string goes out as it is, anything else as JSON, so
 * a test can play both a plain message and structured data.
 */
const reply = (text: unknown, isError = false) => ({
  body: {
    result: {
      isError,
      content: [{ type: 'text', text: typeof text === 'string' ? text : JSON.stringify(text) }],
    },
  },
})

type SkillCall = {
  skill_id: string
  tool_name: string
  arguments: { [name: string]: unknown; params?: Params }
}
type Params = Record<string, unknown>
/**
 * The body is the call of the general tool `ombrel__call`; its arguments name the skill and hold
 * the skill's own arguments one level deeper.
 */
const callIn = (body: string): SkillCall => JSON.parse(body).params.arguments

/** Plays Google Calendar behind its skill, with these calendars and an answer for the events of each. */
function playGoogle(calendars: unknown[], events: Record<string, ReturnType<typeof reply>>): void {
  // The reply is looked up when the request arrives, so a test may replace an entry of `events`
  // later. Each calendar that will be read needs an entry under its id.
  answer('POST /mcp', ({ body }) => {
    const { resource, params } = callIn(body).arguments
    return resource === 'calendarList' ? reply({ items: calendars }) : events[String(params?.calendarId)]!
  })
}

const at = (time: string) => ({ dateTime: `2026-10-${time}:00Z` })

test('Google events that the user does not attend are left out', async () => {
  const me = (responseStatus: string) => ({ email: 'me@a.example', self: true, responseStatus })
  const bo = { displayName: 'Bo', email: 'Bo@a.example', responseStatus: 'declined' }
  const timed = { start: at('10T09:00'), end: at('10T10:00') }
  // An empty list makes the code fall back to the main calendar with the id `primary`, hence this
  // key.
  playGoogle([], {
    primary: reply({
      items: [
        {
          ...timed,
          id: 'e1',
          summary: 'Design review',
          eventType: 'default',
          attendees: [me('accepted'), bo],
          htmlLink: 'https://calendar.example/e1',
          description:
            'Join <a href="https://us02web.zoom.us/j/1?pwd=x">here</a> or https://meet.google.com/a',
        },
        { start: { date: '2026-10-09' }, end: { date: '2026-10-10' } },
        { ...timed, summary: 'Focus', eventType: 'focusTime' },
        { ...timed, summary: 'Declined', attendees: [me('declined')] },
        { ...timed, summary: 'Cancelled', status: 'cancelled' },
        { start: at('10T09:00'), end: at('10T09:00'), summary: 'Cut-off' },
        null,
      ],
    }),
  })
  setSource('google')
  // Bo's refusal does not matter, since only the entry marked `self` can drop an event. His
  // address comes back in lower case, which the comparison with the id of the main calendar relies
  // on.
  expect(await getUpcoming()).toEqual({
    source: 'google',
    events: [
      { title: '(No title)', startISO: '2026-10-09', endISO: '2026-10-10', allDay: true },
      {
        id: 'e1',
        title: 'Design review',
        startISO: '2026-10-10T09:00:00Z',
        endISO: '2026-10-10T10:00:00Z',
        allDay: false,
        meetingUrl: 'https://us02web.zoom.us/j/1?pwd=x',
        attendees: ['me@a.example', 'Bo'],
        invitees: [
          { name: '', email: 'me@a.example', self: true },
          { name: 'Bo', email: 'bo@a.example', declined: true },
        ],
      },
    ],
  })
})

test('an invitation that the user has not answered does not hide their own event of the same name', async () => {
  const event = (id: string, responseStatus: string) => ({
    ...{ id, summary: 'Sync', start: at('10T09:00') },
    attendees: [{ email: 'me@a.example', self: true, responseStatus }],
  })
  // The unanswered invitation comes first, so simply keeping the first of two copies would fail
  // here.
  playGoogle([], { primary: reply({ items: [event('eve', 'needsAction'), event('own', 'accepted')] }) })
  setSource('google')
  expect((await getUpcoming()).events.map(({ id }) => id)).toEqual(['own'])
})

test('the events of the main and the chosen calendars are merged, each event once', async () => {
  const event = (summary: string, time: string) => ({ summary, start: at(time) })
  // 05:00 in New York is 09:00 UTC, so the team's Sync is a copy of the main calendar's. Lunch at
  // 08:30 is 12:30 UTC and belongs after Review, although its text would sort before Sync.
  const events: Record<string, ReturnType<typeof reply>> = {
    'me@a.example': reply({ items: [event('Sync', '10T09:00'), event('Review', '10T11:00')] }),
    // The team's calendar has the time zone of New York.
    team: reply({
      items: [
        { summary: 'Sync', start: { dateTime: '2026-10-10T05:00:00-04:00' } },
        { summary: 'Lunch', start: { dateTime: '2026-10-10T08:30:00-04:00' } },
        event('Retro', '09T15:00'),
        {
          ...event('Declined', '09T16:00'),
          attendees: [
            { email: 'team', self: true, responseStatus: 'accepted' },
            { email: 'me@a.example', responseStatus: 'declined' },
          ],
        },
      ],
    }),
    broken: reply('HTTP 500', true),
  }
  // The main calendar stands last on purpose: it must be moved to the front, because its result
  // decides about errors and its id serves as the user's address.
  const calendars = [
    { id: 'team', summary: 'Team', summaryOverride: 'My team' },
    { id: 'hidden', selected: false },
    { id: 'broken' },
    { id: 'me@a.example', summary: 'me', primary: true },
  ]
  playGoogle(calendars, events)
  setSource('google')
  await freshGoogleCalendarChoices()
  expect(await setChosenCalendars(['team', 'broken', 'team', 'gone', ''])).toEqual([
    { id: 'me@a.example', name: 'My calendar', primary: true, on: true },
    { id: 'team', name: 'My team', primary: false, on: true },
    { id: 'broken', name: 'broken', primary: false, on: true },
  ])
  expect((await getUpcoming()).events.map(({ title, calendarName }) => [title, calendarName])).toEqual([
    ['Retro', 'My team'],
    ['Sync', 'My calendar'],
    ['Review', 'My calendar'],
    ['Lunch', 'My team'],
  ])

  // An error of the chosen calendar "broken" was passed over above, but one of the main calendar
  // replaces the whole result, even though the team's events could still be read. `true` asks
  // again despite the kept answer.
  events['me@a.example'] = reply({ error: { message: 'Calendar usage limits exceeded' } }, true)
  expect(await getUpcoming(true)).toEqual({
    source: 'google',
    events: [],
    error: 'Calendar usage limits exceeded',
  })
})

const [bea, bo, me] = ['bea', 'bo', 'me'].map((name) => `${name}@a.example`) as [string, string, string]
const CLIENTS = 'c_1@group.calendar.google.com'
const TEAM = 'c_2@group.calendar.google.com'

// After its name, a case gives the calendar that holds the event, the guests, whether the event
// counts as the user's own, and the addresses expected on entries marked `self`. `undefined`
// stands for the entry without an address that is added when the user's own calendar has guests
// but does not list the user. In the last case the user comes after 80 others and must survive the
// cut.
test.each([
  ['a colleague’s meeting', bea, [bea, bo], false, []],
  ['a colleague’s appointment', bea, [], false, []],
  ['a colleague’s meeting to which the user is invited', bea, [bea, me], true, [me]],
  ['a meeting in a calendar that the user has created', CLIENTS, [CLIENTS, bo], true, [undefined]],
  ['an appointment in a calendar that the user has created', CLIENTS, [], true, []],
  ['a meeting in a team calendar that somebody else has created', TEAM, [], true, []],
  ['a meeting with more guests than are kept', me, [...Array(80).fill(bo), me], true, [me]],
])(
  'only the user’s own calendar says who they are and what they attend: %s',
  async (_, id, guests, isOwn, self) => {
    const calendars = [
      // The user has hidden their main calendar on Google's page.
      { id: me, primary: true, selected: false },
      ...[bea, CLIENTS].map((one) => ({ id: one, accessRole: 'owner' })),
      { id: TEAM, accessRole: 'reader' },
    ]
    // As Google does, this marks the owner of the calendar as `self`, not the user. In Bea's
    // calendar that is Bea, so the mark has to move to the user's address.
    const attendees = guests.map((email) => ({ email, self: email === id }))
    const none = reply({ items: [] })
    const found = reply({ items: [{ summary: 'Salary round', start: at('10T09:00'), attendees }] })
    // The computed key comes last, so the event replaces the empty reply of its calendar.
    playGoogle(calendars, { [me]: none, [bea]: none, [CLIENTS]: none, [TEAM]: none, [id]: found })
    setSource('google')
    await freshGoogleCalendarChoices()
    await setChosenCalendars([bea, CLIENTS, TEAM])
    const [event] = (await getUpcoming()).events
    expect(event?.invitees?.filter((one) => one.self).map(({ email }) => email) ?? []).toEqual(self)
    expect(await getOwnEvents()).toEqual(isOwn ? [event] : [])
  },
)

test('with another Google account, nothing of the former one is left', async () => {
  const eventsOf = (account: string) => {
    const events = reply({ items: [{ summary: `Of ${account}`, start: at('10T09:00') }] })
    playGoogle([{ id: account, primary: true }], { [account]: events })
  }
  setSource('google')
  for (const [account, connectedAt] of [
    [bea, '2026-10-09T07:00:00Z'],
    [bo, '2026-10-09T07:30:00Z'],
  ] as const) {
    // The source is not set again and the clock stands still, so only the new sign-in can make the
    // kept list and events invalid. With the former list, the second round would ask for a
    // calendar that has no reply.
    writeMeta({ connectedAt })
    eventsOf(account)
    expect((await getUpcoming()).events).toMatchObject([{ title: `Of ${account}` }])
  }
})

test('whole days end alike, whether a calendar gives their last day as the end or the day after', async () => {
  const day = (title: string, start_date: string, end_date: string) => ({ title, start_date, end_date })
  // Fair lasts one day and shows how the calendar counts: an end equal to its start means that
  // last days are included, so Trip's end moves from the 13th to the 14th as well. In the second
  // answer Fair ends a day later, and Trip's end stays.
  const [fair, trip] = [day('Fair', '2026-10-10', '2026-10-10'), day('Trip', '2026-10-11', '2026-10-13')]
  answer('POST /mcp', reply([fair, trip]), reply([{ ...fair, end_date: '2026-10-11' }, trip]))
  setSource('apple')
  const ends = async () => (await getUpcoming(true)).events.map(({ endISO }) => endISO)
  expect([await ends(), await ends()]).toEqual([
    ['2026-10-11', '2026-10-14'],
    ['2026-10-11', '2026-10-13'],
  ])
})

test('an answer that comes after another calendar was chosen is not used again', async () => {
  const late = Promise.withResolvers<ReturnType<typeof reply>>()
  const event = (title: string) => reply([{ title, start_date: '2026-10-10T09:00' }])
  answer('POST /mcp', () => late.promise, event('New'))
  setSource('apple')
  const before = getUpcoming()
  // The first request must have arrived before the source is set again, or the two replies could
  // go to the wrong calls.
  await vi.waitFor(() => expect(requests).toHaveLength(1))
  setSource('apple')
  await getUpcoming()
  late.resolve(event('Old'))
  expect((await before).events).toMatchObject([{ title: 'Old' }])
  // The late answer still reached its own caller, but must not replace the newer one that is kept.
  expect((await getUpcoming()).events).toMatchObject([{ title: 'New' }])
})

test('an answer is used for five minutes, but after an error the calendar is asked again at once', async () => {
  const event = { uid: 'a', title: 'Sync', start_date: '2026-10-10T09:00', end_date: '2026-10-10T10:00' }
  answer('POST /mcp', reply('Error: calendar is locked', true), reply([event]), reply({ events: [] }))
  expect(setSource('apple')).toBe('apple')
  expect((await getUpcoming()).error).toBe('calendar is locked')
  expect((await getUpcoming()).events).toMatchObject([{ id: 'a', title: 'Sync', endISO: '2026-10-10T10:00' }])
  vi.advanceTimersByTime(4 * 60_000)
  expect((await getUpcoming()).events).toHaveLength(1)
  vi.advanceTimersByTime(60_000)
  // Five minutes have now passed since the answer. A caller that accepts ten still gets it, while
  // the next call with the usual limit asks again.
  expect((await getUpcoming(false, { maxAgeMs: 600_000 })).events).toHaveLength(1)
  expect(await getUpcoming()).toEqual({ source: 'apple', events: [] })
  expect(requests.map(({ body }) => callIn(body))).toEqual(
    Array(3).fill({ skill_id: 'apple-calendar', tool_name: 'list_upcoming', arguments: { days: 7 } }),
  )

  expect(setSource('outlook')).toBe('off')
  expect(await getUpcoming()).toEqual({ source: 'off', events: [] })
  expect(requests).toHaveLength(3)
})

test('events are also read from lines of text with dates', async () => {
  const lines = [
    '• 2026-10-09 14:00 – 2026-10-09 15:00: Design   review, https://teams.microsoft.com/l/x',
    '- 2026-10-08 | Holiday',
    'Nothing else',
    '2026-10-09',
  ]
  // The last two lines yield nothing: one has no date, the other no title. An answer without any
  // readable event is reported as `unparsed`, so that it can be told from an empty calendar.
  answer('POST /mcp', reply(lines.join('\n')), reply('No events.'))
  setSource('apple')
  expect(await fetchEvents(0.5)).toEqual({
    source: 'apple',
    events: [
      { title: 'Holiday', startISO: '2026-10-08', allDay: true },
      {
        title: 'Design review',
        startISO: '2026-10-09T14:00',
        endISO: '2026-10-09T15:00',
        allDay: false,
        meetingUrl: 'https://teams.microsoft.com/l/x',
      },
    ],
  })
  expect(callIn(requests[0]!.body).arguments).toEqual({ days: 1 })
  expect(await fetchEvents(7)).toEqual({ source: 'apple', events: [], unparsed: true })
})

test('at most sixty days are asked for', async () => {
  playGoogle([], { primary: reply({ items: [] }) })
  setSource('google')
  await freshGoogleCalendarChoices()
  // Forgets the request for the list of calendars, so that `requests[0]` is the one for the
  // events. Sixty days from 9 October end on 8 December, and 60 × 15 gives 900 results.
  requests.length = 0
  expect(await fetchEvents(90)).toEqual({ source: 'google', events: [] })
  expect(callIn(requests[0]!.body).arguments.params).toMatchObject({
    timeMin: '2026-10-09T08:00:00.000Z',
    timeMax: '2026-12-08T08:00:00.000Z',
    maxResults: 900,
  })
})

// An `error` field counts even when the reply is not marked as an error. Long messages lose their
// prefix and further lines and are cut to 160 characters, the ellipsis included.
test.each([
  [reply("Google isn't connected. Connect it at https://a.example", true), 'not_connected'],
  [reply({ error: 'Please sign in first' }, true), 'not_connected'],
  [reply({ error: 'You are not logged in' }), 'not_connected'],
  [reply({ error: 'invalid_grant: Bad Request' }, true), 'expired'],
  [reply('The Google sign-in has expired. Sign in again.', true), 'expired'],
  [reply('Error: Expected parameters: days (number)', true), 'Unknown error'],
  [reply(`\n  Error: ${'x'.repeat(300)}\nmore`, true), `${'x'.repeat(159)}…`],
  [reply({ error: { code: 7 } }, true), '{"code":7}'],
  [{ status: 500, body: 'broken\n<html>' }, 'daemon MCP HTTP 500: broken'],
])('an error is described in a few words (%#)', async (failure, error) => {
  answer('POST /mcp', failure)
  setSource('apple')
  expect(await getUpcoming()).toEqual({ source: 'apple', events: [], error })
})

test('a skill that is not there yet is asked again after some seconds', async () => {
  // Here the timers are faked too, so that the wait before the retry can be skipped.
  vi.useFakeTimers({ shouldAdvanceTime: true, advanceTimeDelta: 500 })
  answer('POST /mcp', reply("Skill 'apple-calendar' not found", true), reply([]))
  setSource('apple')
  const upcoming = getUpcoming()
  // The message shows that the retry has been scheduled; time advanced before that would not count
  // towards its four seconds.
  await vi.waitFor(() => expect(console.log).toHaveBeenCalledWith(expect.stringContaining('retrying in 4s')))
  await vi.advanceTimersByTimeAsync(4000)
  expect(await upcoming).toEqual({ source: 'apple', events: [] })

  answer('POST /mcp', reply('run ombrel__use first', true))
  const later = getUpcoming(true)
  // The count goes on from the two requests above: the third is the first attempt and the fourth
  // its retry, which is refused as well.
  await vi.waitFor(() => expect(requests).toHaveLength(3))
  await vi.advanceTimersByTimeAsync(4000)
  await vi.waitFor(() => expect(requests).toHaveLength(4))
  expect((await later).error).toMatch(/still starting/)
})
