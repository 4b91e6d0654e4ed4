/*
 * Runs the stores of the linked calendar and of the Google calendars against a fake core whose
 * answers each test replaces as it goes. Most of the tests are about timing: answers that come
 * late, choices made while a request is pending, and changes that are shown before the core
 * confirms them. Promises that a test resolves by hand fix the order in which answers arrive.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { UpcomingResult } from '../../../src/shared/contract/calendar.ts'
import { installFakeCore } from '../../testing/fake-core.ts'

/**
 * The title tells which answer reached the store; everything else is the same.
 */
const result = (title: string): UpcomingResult => ({
  source: 'apple',
  events: [{ title, startISO: '2026-09-29T10:00', allDay: false }],
})

let core: ReturnType<typeof installFakeCore>
let calendar: typeof import('./linked-calendar.ts')
let google: typeof import('./google-calendars.ts')

beforeEach(async () => {
  // The stores and their request counters live in the modules, so each test needs fresh copies.
  // They are imported only after the fake core is in place.
  vi.resetModules()
  core = installFakeCore({
    'calendar:getSource': () => 'apple',
    'calendar:setSource': ({ source }) => source,
    'calendar:upcoming': () => result('Known'),
    'calendar:refresh': () => result('Fresh'),
  })
  calendar = await import('./linked-calendar.ts')
  google = await import('./google-calendars.ts')
})

const state = () => calendar.useCalendar.getState()
const titles = () => state().upcoming?.events.map(({ title }) => title)

test('with another Google account, the events of the former one are gone at once', async () => {
  // A change of connections clears the events only if the source is Google; with "apple" nothing
  // would happen here.
  core.answers['calendar:getSource'] = () => 'google'
  const stop = calendar.followCalendar()
  await vi.waitFor(() => expect(titles()).toEqual(['Known']))
  core.answers['calendar:upcoming'] = () => result('Of the new account')
  core.push('connections-changed')
  // Checked without waiting, because the old events must be gone before the new ones have been
  // read.
  expect(titles()).toBeUndefined()
  await vi.waitFor(() => expect(titles()).toEqual(['Of the new account']))
  stop()
})

test('a calendar whose helper is still starting is read again after some seconds', async () => {
  vi.useFakeTimers()
  core.answers['calendar:upcoming'] = () => ({ source: 'apple', events: [], error: 'Still starting' })
  const stop = calendar.followCalendar()
  // Half of the ten-second interval passes after the failed first read. The next 10 seconds take
  // the clock to 15, past the retry at 10 but far from the regular reading after 5 minutes.
  await vi.advanceTimersByTimeAsync(5000)
  core.answers['calendar:upcoming'] = () => result('Known')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(titles()).toEqual(['Known'])
  stop()
  vi.useRealTimers()
})

test('shows the answer to the latest request, whichever comes last', async () => {
  await calendar.showCalendar()
  expect(titles()).toEqual(['Known'])

  let answerFirst = (_: UpcomingResult) => {}
  core.answers['calendar:refresh'] = () => new Promise((resolve) => (answerFirst = resolve))
  const first = calendar.loadEvents({ refresh: true })
  core.answers['calendar:refresh'] = () => result('Newest')
  const second = calendar.loadEvents({ refresh: true })
  // The known events stay on screen while newer ones are being read.
  expect([titles(), state().isLoading]).toEqual([['Known'], true])
  await second
  // The first request is answered after the second has finished. Its result must neither replace
  // "Newest" nor change the loading state.
  answerFirst(result('Late'))
  await first
  expect([titles(), state().isLoading]).toEqual([['Newest'], false])
})

test('keeps the calendar that the user chooses before the core has told the current one', async () => {
  let answer = (_: 'apple') => {}
  core.answers['calendar:getSource'] = () => new Promise((resolve) => (answer = resolve))
  const asked = calendar.showCalendar()
  // Choosing outdates the pending question about the source, so the "apple" that arrives
  // afterwards is dropped.
  await calendar.chooseCalendar('off')
  answer('apple')
  await asked
  expect(state()).toEqual({ source: 'off', upcoming: null, isLoading: false })
})

test('returns to the old calendar when the choice cannot be stored', async () => {
  await calendar.showCalendar()
  core.answers['calendar:setSource'] = () => {
    throw new Error('ENOSPC')
  }
  await calendar.chooseCalendar('off')
  // The events return together with the source, as the whole earlier state is put back without
  // reading again.
  expect([state().source, titles()]).toEqual(['apple', ['Known']])
})

test('says why a calendar could not be read', async () => {
  core.answers['calendar:upcoming'] = () => {
    throw new Error('connect ECONNREFUSED 127.0.0.1')
  }
  await calendar.showCalendar()
  // The user gets a general sentence instead of the technical text of the connection error.
  expect(state().upcoming?.error).toBe('Ombrel could not reach your calendar just now — try again.')
})

test('ticks a Google calendar at once, and removes the tick when the core refuses', async () => {
  const own = { id: 'own', name: 'Maya', primary: true, on: true }
  const team = { id: 'team', name: 'Team', primary: false, on: false }
  const family = { id: 'family', name: 'Family', primary: false, on: true }
  core.answers['calendar:calendars'] = () => [own, team, family]
  await google.loadCalendars()
  const ticked = () =>
    google.useGoogleCalendars.getState().calendars?.flatMap(({ id, on }) => (on ? [id] : []))

  // Has no effect, since this calendar is the primary one.
  await google.toggleCalendar('own')
  // There is no answer for `calendar:setCalendars` yet, so the core refuses this call. The tick is
  // checked before the refusal is awaited.
  const refused = google.toggleCalendar('team')
  expect(ticked()).toEqual(['own', 'team', 'family'])
  await refused
  expect(ticked()).toEqual(['own', 'family'])

  let sent: string[] = []
  core.answers['calendar:setCalendars'] = (ids) => {
    sent = ids
    return [own, { ...team, on: true }, family]
  }
  await google.toggleCalendar('team')
  // The ids that are sent leave out the primary calendar, although it is on and stays ticked.
  expect([sent, ticked()]).toEqual([
    ['team', 'family'],
    ['own', 'team', 'family'],
  ])
})
