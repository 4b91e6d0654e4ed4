/*
 * Plays days of a calendar against offerToRecord with a clock that moves only when a test moves
 * it. plan sets what the local programs answer, playUntil advances the clock and checks once a
 * minute, and the mocked banner window collects the cards in `shown` and the closings in `closed`.
 * The `user` object decides whether somebody is at the computer and whether a card is open. The
 * nudge's own memory of its last check, last pause and latest card passes from one test to the
 * next, because only the restart test loads the module anew.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { desktop } from '../../platform/desktop.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { setSource } from '../calendar/upcoming.ts'
import { setRunningWork } from '../foundation/running-work.ts'
import { changeSettings } from '../foundation/settings.ts'
import { offerToRecord } from './calendar-nudge.ts'

const MINUTE = 60_000

/**
 * The mocks read this object at each call, so a test changes the situation in the middle of a run
 * by setting a field. Showing a card doesn't set hasOffer; the test has to do that itself.
 */
const user = { isAway: false, hasOffer: false }
const shown: { title: string; startsAt?: number }[] = []
const closed: string[] = []
vi.mock('../windows/banner-window.ts', () => ({
  showBanner: (card: (typeof shown)[number]) => shown.push(card),
  isOfferOpen: () => user.hasOffer,
  // Hours and minutes are not padded, so a card closed at eleven is noted as "11:0".
  closeBanner: (card: (typeof shown)[number]) =>
    closed.push(`${new Date().getHours()}:${new Date().getMinutes()} ${card.title}`),
}))

useFreshHome()
useLocalPrograms()
// An idle time of 3600 seconds is well above the 900 after which the nudge takes the user to be
// away.
useBareDesktop({
  windows: { all: () => [] },
  power: { isOnline: () => true, idleSeconds: () => (user.isAway ? 3600 : 0) },
})
beforeEach(() => {
  // The dates in these tests have no offset and are read as local time, so the zone has to be set
  // before the first of them is parsed.
  vi.stubEnv('TZ', 'Europe/Berlin')
  // Only Date is faked. Real timers keep running, so whatever waits for the local programs can
  // still finish.
  vi.useFakeTimers({ now: new Date('2026-11-30T09:00'), toFake: ['Date'] })
  vi.spyOn(console, 'log').mockReturnValue()
  Object.assign(user, { isAway: false, hasOffer: false })
  // Emptied in place, since the mock holds on to this very array. `closed` is not emptied here;
  // the test that reads it does so itself.
  shown.length = 0
  setSource('apple')
})
afterEach(() => {
  setRunningWork({ isRecording: false })
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

/**
 * The uid begins with the id, which plan uses to recognise declined events, and ends with the
 * test's name, so that ids differ between tests. Events given the same id share a uid, like the
 * occurrences of a series.
 */
const event = (title: string, start: string, end: string, id = title) => ({
  ...{ uid: `${id} of ${expect.getState().currentTestName}`, title },
  ...{ start_date: start, end_date: end },
})

/** Plays the Mac's calendar. `declined` are the titles of the events that the user has declined. */
function plan(events: ReturnType<typeof event>[], declined: string[] = []): void {
  answer('GET /v1/me', { body: { signed_in: true, user_id: 'u', email: 'me@a.example' } })
  answer('POST /mcp', ({ body }) => {
    const { tool_name, arguments: asked } = JSON.parse(body).params.arguments
    const isDeclined = declined.some((title) => String(asked.event_uid).startsWith(title))
    const attendees = [{ email: 'me@a.example', participation_status: isDeclined ? 'declined' : 'accepted' }]
    // Any tool other than list_attendees gets the whole list of events, whatever range was asked
    // for.
    const found = tool_name === 'list_attendees' ? { attendees } : events
    return { body: { result: { content: [{ type: 'text', text: JSON.stringify(found) }] } } }
  })
}

/** Lets time pass minute by minute, and returns what was offered meanwhile, such as "Mon 09:59 Sync". */
async function playUntil(local: string): Promise<string[]> {
  const offers: string[] = []
  // The clock moves before each check, so the starting minute itself is not checked but the last
  // one is: from 09:00 until 09:59, the checks run from 09:01 to 09:59.
  while (Date.now() < new Date(local).getTime()) {
    vi.setSystemTime(Date.now() + MINUTE)
    const before = shown.length
    await offerToRecord()
    // Turns "Mon Nov 30 2026 09:59:00 GMT+0100" into "Mon 09:59".
    const at = new Date().toString().replace(/^(\w+) .*? (\d\d:\d\d):.*/, '$1 $2')
    offers.push(...shown.slice(before).map(({ title }) => `${at} ${title}`))
  }
  return offers
}

test('each day of a daily meeting is offered once, and a meeting that was declined is not', async () => {
  const days = ['2026-11-30', '2026-12-01']
  // Both days have the same uid, so only the start within the keys tells them apart. Without it,
  // Tuesday would count as already offered.
  const daily = days.map((day) => event('Daily', `${day}T10:00`, `${day}T10:15`, 'series'))
  plan([...daily, event('Sales', '2026-11-30T11:00', '2026-11-30T12:00')], ['Sales'])
  expect(await playUntil('2026-12-01T11:00')).toEqual(['Mon 09:59 Daily', 'Tue 09:59 Daily'])
})

test('of two meetings at once, the second is offered when the first was not wanted', async () => {
  const both = ['One', 'Two'].map((title) => event(title, '2026-11-30T10:00', '2026-11-30T11:00'))
  plan(both)
  expect(await playUntil('2026-11-30T09:59')).toEqual(['Mon 09:59 One'])
  user.hasOffer = true
  expect(await playUntil('2026-11-30T10:01')).toEqual([])
  user.hasOffer = false
  // The checks at 10:00 and 10:01 found a card open. At 10:02 the second meeting is still within
  // the three minutes after its start.
  expect(await playUntil('2026-11-30T12:00')).toEqual(['Mon 10:02 Two'])

  // The card of the first stays while the user is away.
  vi.setSystemTime(new Date('2026-12-01T09:59'))
  plan(['One', 'Two'].map((title) => event(title, '2026-12-01T10:00', '2026-12-01T11:00')))
  await playUntil('2026-12-01T10:00')
  user.hasOffer = true
  await playUntil('2026-12-01T10:08')
  user.hasOffer = false
  // No check was noted while the card was open, so 10:00 to 10:09 counts as a pause. That is why
  // the second meeting is still offered, six minutes after the usual limit of 10:03.
  expect(await playUntil('2026-12-01T12:00')).toEqual(['Tue 10:09 Two'])
})

test('a meeting that is in two calendars is offered once', async () => {
  // The uids differ, but title and start agree, and one key in common is enough.
  plan(['work', 'home'].map((id) => event('Sync', '2026-11-30T10:00', '2026-11-30T11:00', id)))
  expect(await playUntil('2026-11-30T11:00')).toEqual(['Mon 09:59 Sync'])
})

test('a meeting that is moved or cancelled at the last minute is not offered at its old time', async () => {
  const [late, moved] = ['Cancelled', 'Moved'].map((title) =>
    event(title, '2026-11-30T10:00', '2026-11-30T11:00'),
  )
  plan([late!, moved!])
  await playUntil('2026-11-30T09:58')
  // The nudge may still know the old list at 09:59. It has to read the calendar again before it
  // offers anything, and then finds one event gone and the other beginning at 10:30.
  plan([{ ...moved!, start_date: '2026-11-30T10:30' }])
  expect(await playUntil('2026-11-30T11:00')).toEqual(['Mon 10:29 Moved'])
})

test('a meeting is not offered again when Ombrel was started again in the meantime', async () => {
  plan([event('Sync', '2026-11-30T10:00', '2026-11-30T11:00')])
  await playUntil('2026-11-30T09:59')
  // Drops the state of every module, so only what was stored on disk can tell that the meeting was
  // offered. At 10:00 it would otherwise still be in time.
  vi.resetModules()
  const platform = await import('../../platform/desktop.ts')
  platform.useDesktop(desktop)
  const restarted = await import('./calendar-nudge.ts')
  vi.setSystemTime(Date.now() + MINUTE)
  await restarted.offerToRecord()
  expect(shown).toHaveLength(1)
})

test('nothing is offered during a recording, and nothing late to a user who was away', async () => {
  plan(['10', '13'].map((hour) => event(`At ${hour}`, `2026-11-30T${hour}:00`, `2026-11-30T${hour}:50`)))
  setRunningWork({ isRecording: true })
  await playUntil('2026-11-30T10:10')
  setRunningWork({ isRecording: false })
  await playUntil('2026-11-30T12:50')
  user.isAway = true
  // 13:03 is the last minute in which the second meeting may be offered. The checks went on during
  // the recording and the absence, so neither counts as a pause that would extend this.
  await playUntil('2026-11-30T13:03')
  user.isAway = false
  await playUntil('2026-11-30T14:00')
  expect(shown).toEqual([])
})

test('a meeting whose start the computer has slept through is still offered while it lasts', async () => {
  plan([
    event('Over', '2026-11-30T10:00', '2026-11-30T10:15'),
    event('Running', '2026-11-30T10:00', '2026-11-30T11:00'),
  ])
  await playUntil('2026-11-30T09:30')
  // The computer wakes up for a moment by itself, and later for the user, who first has to unlock it.
  user.isAway = true
  vi.setSystemTime(new Date('2026-11-30T10:05'))
  await offerToRecord()
  // Both gaps have to merge into one pause from 09:30 to 10:20. If the second began anew at 10:05,
  // the start at 10:00 would lie more than three minutes before it, and the meeting would not
  // count as missed.
  vi.setSystemTime(new Date('2026-11-30T10:20'))
  await offerToRecord()
  user.isAway = false
  expect(await playUntil('2026-11-30T11:30')).toEqual(['Mon 10:21 Running'])
  expect(shown).toMatchObject([{ startsAt: new Date('2026-11-30T10:00').getTime() }])
})

test('an offer that nobody has seen is closed when the meeting is over', async () => {
  plan([event('Sync', '2026-11-30T10:00', '2026-11-30T11:00')])
  await playUntil('2026-11-30T10:00')
  closed.length = 0
  Object.assign(user, { isAway: true, hasOffer: true })
  // Closing comes before the checks for presence and for an open card, so it also works while the
  // user is away. The card is then forgotten, which is why it is closed just once.
  await playUntil('2026-11-30T14:00')
  expect(closed).toEqual(['11:0 Sync'])
})

test('only their own setting switches the offers off, and then the calendar is not even read', async () => {
  plan([event('Sync', '2026-11-30T10:00', '2026-11-30T11:00')])
  changeSettings({ calendarNudge: false })
  // The empty list of requests shows that the setting is looked at before the calendar is asked.
  expect([await playUntil('2026-11-30T11:00'), requests]).toEqual([[], []])
})
