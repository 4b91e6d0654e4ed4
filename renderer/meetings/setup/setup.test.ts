/*
 * Tests the setup store and startMeeting together, without rendering the dialog. Each test gets
 * newly loaded modules, a fake core that answers requests and can push events, and a fake storage
 * with languages kept from an earlier meeting. Fake timers control the pause before habits are
 * looked up. Tests change single answers of the core and then read the store, the storage or the
 * recorded calls.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RecordingStartOptions } from '../../../src/shared/contract/recording.ts'
import { installFakeCore } from '../../testing/fake-core.ts'
import { installFakeStorage } from '../../testing/fake-storage.ts'
import type { Setup } from './setup.ts'

let core: ReturnType<typeof installFakeCore>
let stored: Map<string, string>
let setup: typeof import('./setup.ts')
let starting: typeof import('./start-meeting.ts')
let useApp: typeof import('../../app/store.ts').useApp
let started: RecordingStartOptions[]

beforeEach(async () => {
  // The stores live in modules, so without this the state of one test would reach the next.
  vi.resetModules()
  vi.useFakeTimers()
  stored = installFakeStorage({
    'ombrel.setup.alsoSpoken': 'zh,ja',
    'ombrel.setup.summaryLanguage': 'en+zh-Hans',
  })
  started = []
  core = installFakeCore({
    'daemon:status': () => ({ reachable: true }),
    'daemon:identity': () => ({ signedIn: true }),
    'settings:get': () => ({ defaultLanguage: 'en' }),
    'settings:setDefaultLanguage': () => {},
    'wiki:wikis': () => ['work'],
    'recording:start': (options) => {
      started.push(options)
      return { sessionId: 'm1' }
    },
  })
  // The imports must come after the fakes, because setup.ts reads the kept languages from storage
  // as soon as it loads.
  setup = await import('./setup.ts')
  starting = await import('./start-meeting.ts')
  useApp = (await import('../../app/store.ts')).useApp
  // startMeeting does nothing while the service counts as unreachable.
  useApp.setState({ localService: { reachable: true } })
  await open()
})
afterEach(() => void vi.useRealTimers())

/**
 * Does what opening the dialog does: sets the flag and runs openSetup.
 */
async function open() {
  useApp.getState().setSetupOpen(true)
  setup.openSetup()
  // Lets the answers about settings and wikis arrive, without any time passing.
  await vi.advanceTimersByTimeAsync(0)
}
const state = () => setup.useSetup.getState()
const change = (changes: Partial<Setup>) => setup.useSetup.setState(changes)
const isOpen = () => useApp.getState().setupOpen

test('swaps the main language with an additional one, and changes a summary in two languages accordingly', () => {
  // The old main language en joins the list in front, and zh drops out of it as the new main one,
  // which leaves en, ja.
  setup.chooseLang('zh')
  expect(state().languages).toEqual({ main: 'zh', extras: ['en', 'ja'], summary: 'zh-Hans+en' })
  expect([...stored.values()]).toEqual(['en,ja', 'zh-Hans+en'])

  // Without an additional language there is no pair, so the summary falls back to "as spoken".
  setup.setExtras([])
  expect(state().languages.summary).toBe('')
})

test('keeps what was filled in until the meeting has started', async () => {
  change({ title: 'Sync', documents: ['/agenda.pdf'], error: 'You are offline.' })
  // Opening again clears the error and nothing else that was filled in.
  await open()
  expect(state()).toMatchObject({ title: 'Sync', documents: ['/agenda.pdf'], error: null })
  await starting.startMeeting()
  await open()
  expect(state()).toMatchObject({ title: '', documents: [], isStarting: false })
})

test('does not remember a main language that was only suggested', async () => {
  core.answers['settings:get'] = () => ({ defaultLanguage: 'zh' })
  // The suggested zh leaves the additional languages on screen, but suggestions don't write to
  // storage, so zh,ja stays there.
  await open()
  expect(state().languages).toEqual({ main: 'zh', extras: ['ja'], summary: 'en+zh-Hans' })
  expect(stored.get('ombrel.setup.alsoSpoken')).toBe('zh,ja')
})

test('suggests the usual settings of a series after a pause in typing, but never changes what the user has chosen', async () => {
  const habit = vi.fn(() => ({ type: 'standup' as const, language: 'de', times: 3 }))
  core.answers['habits:meetingDefaults'] = habit
  // Calling the returned function at once cancels the lookup, as the title field does at the next
  // letter. Only the third title survives, and it is asked for without its spaces.
  setup.followHabits('S')()
  setup.followHabits('Stand')()
  setup.followHabits(' Standup ')
  await vi.advanceTimersByTimeAsync(350)
  expect(habit.mock.calls).toEqual([['Standup']])
  expect([state().meetingType, state().languages.main]).toEqual(['standup', 'de'])

  setup.pickType('sales')
  setup.chooseLang('fr')
  // The same habit arrives once more, but both values are now marked as chosen.
  setup.followHabits('Standup')
  await vi.advanceTimersByTimeAsync(350)
  expect([state().meetingType, state().languages.main]).toEqual(['sales', 'fr'])
})

test('withdraws the suggested settings of a series when the title changes to another meeting', async () => {
  core.answers['habits:meetingDefaults'] = (title) =>
    title === 'Standup' ? { type: 'standup', language: 'zh', times: 3 } : null
  setup.followHabits('Standup')
  await vi.advanceTimersByTimeAsync(350)
  expect(state().languages).toMatchObject({ main: 'zh', extras: ['ja'] })
  // The dialog reads the default language each time it opens. The suggestion stays.
  await open()
  // The habit is still in the store and goes before the default language en, which openSetup has
  // just read again.
  expect(state().languages.main).toBe('zh')
  // This title has no habit, so the type and the main language return to their defaults. The
  // additional languages are read from storage again, which brings back zh.
  setup.followHabits('Standup comedy')
  await vi.advanceTimersByTimeAsync(350)
  expect(state()).toMatchObject({ meetingType: 'general', languages: { main: 'en', extras: ['zh', 'ja'] } })
})

test('starts the recording with only those options that the user has chosen', async () => {
  setup.setExtras([])
  setup.chooseSummary('')
  await starting.startMeeting()
  change({ isStarting: false, title: ' Sync ', meetingType: 'standup' })
  setup.setExtras(['zh'])
  setup.chooseSummary('de')
  await starting.startMeeting()
  // The type "general", an empty summary choice and an empty list of additional languages are not
  // passed on. An empty title becomes "Untitled meeting", and " Sync " loses its spaces.
  expect(started).toEqual([
    { title: 'Untitled meeting', language: 'en', source: 'setup' },
    {
      title: 'Sync',
      language: 'en',
      alsoSpoken: ['zh'],
      summaryLanguage: 'de',
      source: 'setup',
      meetingType: 'standup',
    },
  ])
})

test('closes when the recording appears in the main window, and still adds the chosen pages and documents', async () => {
  const given: unknown[] = []
  core.answers['meetings:setKnowledgeScope'] = (input) => void given.push(input)
  core.answers['recording:attachDocs'] = (...args) => {
    given.push(args)
    throw new Error('EACCES')
  }
  // Replaced by the resolver of the pending start, so the test decides when the recording has an
  // id.
  let answer = (_: { sessionId: string }) => {}
  core.answers['recording:start'] = () => new Promise((resolve) => (answer = resolve))
  setup.addPickedPage({ wiki: 'work', relPath: 'a.md', title: 'A' })
  // The same page a second time is ignored, so the scope below holds it once.
  setup.addPickedPage({ wiki: 'work', relPath: 'a.md', title: 'A' })
  change({ documents: ['/agenda.pdf'] })

  const start = starting.startMeeting()
  // A second start must not ask the core again. If it did, `answer` would belong to the second
  // request, and the first would never finish.
  void starting.startMeeting()
  core.push('recording:update', { state: { recording: false }, segments: [] })
  expect(isOpen()).toBe(true)
  // The first update showed no recording on its way and left the dialog open. `starting` is what
  // closes it, before the start itself has been answered.
  core.push('recording:update', { state: { recording: false, starting: { title: 'Sync' } }, segments: [] })
  expect(isOpen()).toBe(false)

  answer({ sessionId: 'm1' })
  await start
  // The pages go without their titles. The documents were passed on too, and their failure becomes
  // a message while the start still succeeds.
  expect(given).toEqual([
    { id: 'm1', scope: { pages: [{ wiki: 'work', relPath: 'a.md' }] } },
    ['m1', ['/agenda.pdf']],
  ])
  expect(core.said).toEqual(["Couldn't add the documents to this meeting."])
})

/**
 * Has the form in which Electron passes on an error from the main process. The store is expected
 * to hold the bare reason.
 */
const refusal = (reason: string) =>
  new Error(`Error invoking remote method 'recording:start': Error: ${reason}`)

test('closes for the notice about consent, and opens again if the user cancels the start there', async () => {
  const start = Promise.withResolvers<{ sessionId: string }>()
  core.answers['recording:start'] = () => start.promise
  change({ title: 'Sync' })
  const starts = starting.startMeeting()
  // A notice about another recording leaves the dialog open; only the pending one for this start
  // closes it.
  core.push('consent:payload', { mode: 'external', title: 'Other', sessionId: 'm0' })
  expect(isOpen()).toBe(true)
  core.push('consent:payload', { mode: 'pending', title: 'Sync' })
  expect(isOpen()).toBe(false)
  // The user opens the dialog again to look at what was filled in.
  await open()
  expect(state()).toMatchObject({ title: 'Sync', isStarting: true })
  useApp.getState().setSetupOpen(false)
  // A reason that begins with "cancelled" is the user's own decision, so the dialog comes back
  // without an error.
  start.reject(refusal('cancelled: recording not started — the consent notice was dismissed'))
  await starts
  expect(isOpen()).toBe(true)
  expect(state()).toMatchObject({ title: 'Sync', isStarting: false, error: null })
})

test('shows in the dialog why a start was refused', async () => {
  const reason = "You're already recording — the live window is open."
  core.answers['recording:start'] = () => {
    throw refusal(reason)
  }
  await starting.startMeeting()
  expect(state()).toMatchObject({ isStarting: false, error: reason })
  expect(isOpen()).toBe(true)
})

test('starts nothing while the local service is unreachable, and shows no error of its own for that', async () => {
  core.answers['recording:start'] = () => {
    // The service goes away during the request, so the start passes the first check and then
    // fails.
    core.answers['daemon:status'] = () => ({ reachable: false })
    throw new Error('fetch failed')
  }
  await starting.startMeeting()
  expect(state()).toMatchObject({ isStarting: false, error: null })
  expect(useApp.getState().localService).toEqual({ reachable: false })
  await starting.startMeeting()
  // Still one request: the second start stopped before asking, since the store now knows that the
  // service is unreachable.
  expect(core.asked.filter((channel) => channel === 'recording:start')).toHaveLength(1)
})
