/*
 * Drives the store of the live window with updates from a fake core, and checks which view results
 * and which calls go back to the core. Tests start with followRecording and then push updates with
 * hear, which also lets pending promises finish; a meeting ends through endMeeting or a pushed
 * automatic end. Timers are fake, so time passes only when a test advances it. The modules hold
 * the state and are loaded anew before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ActiveSession, RecordingUpdate } from '../../src/shared/contract/recording.ts'
import { installFakeCore } from '../testing/fake-core.ts'

const sync: ActiveSession = { id: '2026-10-05/09-00-00_sync', title: 'Sync', language: 'fr' }
const review: ActiveSession = { id: '2026-10-05/11-00-00_review', title: 'Review' }
const running = (session: ActiveSession): RecordingUpdate => ({
  state: { recording: true, session },
  segments: [],
})
const starting = (error?: string): RecordingUpdate => ({
  state: { recording: false, starting: { title: 'Sync', error } },
  segments: [],
})
const nothing: RecordingUpdate = { state: { recording: false }, segments: [] }

let core: ReturnType<typeof installFakeCore>
let recording: typeof import('./recording.ts')
let notes: typeof import('./notes/notes.ts')
let stopped: string[]
let wrappedUp: string[]
let closings: number

beforeEach(async () => {
  vi.useFakeTimers()
  vi.resetModules()
  // With nothing recorded, a hidden page shows "live" and a visible one "none", so the test of a
  // reloaded window replaces this value.
  vi.stubGlobal('document', { visibilityState: 'hidden' })
  stopped = []
  wrappedUp = []
  closings = 0
  core = installFakeCore({
    'recording:active': () => null,
    'recording:starting': () => null,
    'recording:readNotes': () => '',
    'recording:saveNotes': (_, text) => text,
    'recording:stop': (id) => void stopped.push(id),
    'recording:wrapUpToChat': (id) => void wrappedUp.push(id),
    'settings:getRecordingConsent': () => {
      // Unless a test replaces this answer, the setting can't be read, and the views still have to
      // follow the recording.
      throw new Error('no settings')
    },
    'live:close': () => void closings++,
  })
  recording = await import('./recording.ts')
  notes = await import('./notes/notes.ts')
})

const state = () => recording.useLive.getState()
const view = () => recording.currentView(state())
/**
 * Advancing by zero leaves later timers alone but lets promise callbacks run, so the store has
 * taken in the core's answers afterwards.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)

async function hear(update: RecordingUpdate) {
  core.push('recording:update', update)
  await settle()
}

test('the window shows a view that fits the state of the recording', async () => {
  recording.followRecording()
  await settle()
  expect(view()).toBe('live')
  // The steps build on each other. The last one gives "none" and not "wrap-up", because the
  // recording stopped without endMeeting or an automatic end.
  for (const [update, shown] of [
    [starting(), 'live'],
    [starting('Signed out'), 'failed'],
    [running(sync), 'live'],
    [nothing, 'none'],
  ] as const) {
    await hear(update)
    expect(view()).toBe(shown)
  }
})

test('a page that is loaded during a meeting asks for its transcript, unless the core pushes something newer first', async () => {
  const segments = [{ channel: 'mic', text: 'Hello' }]
  core.answers['recording:active'] = () => sync
  core.answers['meetings:get'] = () => ({ segments }) as never
  recording.followRecording()
  await settle()
  expect(state().live).toEqual({ state: { recording: true, session: sync }, segments })

  recording.useLive.setState({ live: null })
  recording.followRecording()
  // This push comes before the core's answers are in. Those still name sync, and would replace the
  // newer review if they were used.
  core.push('recording:update', running(review))
  await settle()
  expect(state().live?.state.session).toEqual(review)
})

test('a visible window that is reloaded after the meeting says that nothing is recorded', async () => {
  vi.stubGlobal('document', { visibilityState: 'visible' })
  recording.followRecording()
  await settle()
  expect(view()).toBe('none')
})

test('after the end of a meeting its summary is shown until the next one is running', async () => {
  recording.followRecording()
  await hear(running(sync))
  const ending = recording.endMeeting()
  // The automatic end arrives while the user's own is under way, and is repeated below after the
  // meeting is over. Neither may stop the recording a second time.
  core.push('recording:autoEnd', { id: sync.id })
  await ending
  expect(stopped).toEqual([sync.id])
  await hear(nothing)
  core.push('recording:autoEnd', { id: sync.id })
  await hear(starting())
  expect(view()).toBe('wrap-up')
  expect(stopped).toHaveLength(1)
  await hear(running(review))
  expect(view()).toBe('live')
  // The next meeting has replaced the summary before the user closed it. The summary is in the chat all the same.
  expect(wrappedUp).toEqual([sync.id])
})

test('a summary that the user puts away with a click on the menu-bar icon is in the chat', async () => {
  recording.followRecording()
  await hear(running(sync))
  await recording.endMeeting()
  await hear(nothing)
  core.push('live:leave')
  await settle()
  expect([wrappedUp, closings]).toEqual([[sync.id], 1])
})

test('so is a summary that comes after that click, which is made while the meeting is being ended', async () => {
  const stopping = Promise.withResolvers<void>()
  core.answers['recording:stop'] = () => stopping.promise
  recording.followRecording()
  await hear(running(sync))
  // Not awaited, because it can't finish before stopping is resolved further down.
  void recording.endMeeting()
  await settle()
  await hear(nothing)
  core.push('live:leave')
  await settle()
  // The click has to wait: the summary goes to the chat, and the window closes, only once the
  // recording has been stopped.
  expect([wrappedUp, closings]).toEqual([[], 0])
  stopping.resolve()
  await settle()
  expect([wrappedUp, closings]).toEqual([[sync.id], 1])
})

test('the window says that the meeting is being ended until that is done', async () => {
  const stopping = Promise.withResolvers<void>()
  core.answers['recording:stop'] = () => stopping.promise
  recording.followRecording()
  await hear(running(sync))
  const ending = recording.endMeeting()
  await settle()
  // The core already reports that nothing is recorded, but the call to stop has not returned, so
  // the view must not fall back to "none".
  await hear(nothing)
  expect(view()).toBe('stopping')
  stopping.resolve()
  await ending
  expect(view()).toBe('wrap-up')
})

test('when ending the recording fails, the user is told and it can be tried again', async () => {
  recording.followRecording()
  await hear(running(sync))
  core.answers['recording:stop'] = () => {
    throw new Error('stop HTTP 500')
  }
  await recording.endMeeting()
  // With endedId still null, the same meeting can be ended again, as the automatic end below does.
  // Once it is set, a further end for that id is ignored.
  expect(state()).toMatchObject({ stopping: false, endedId: null })
  expect(state().liveError).toMatch(/^Couldn't end the recording/)

  core.answers['recording:stop'] = () => {}
  core.push('recording:autoEnd', { id: sync.id })
  await settle()
  expect(state()).toMatchObject({ endedId: sync.id, liveError: null })
})

test('the button "End" closes the window when nothing is recorded, but not while a recording starts', async () => {
  recording.followRecording()
  core.answers['recording:starting'] = () => ({ title: 'Sync' })
  await recording.endMeeting()
  expect(closings).toBe(0)
  core.answers['recording:starting'] = () => null
  await recording.endMeeting()
  expect(closings).toBe(1)
  expect(stopped).toEqual([])
})

test('notes that can’t be saved keep the meeting from ending once, and are still saved after it', async () => {
  recording.followRecording()
  notes.keepSavingNotes()
  await hear(running(sync))
  core.answers['recording:saveNotes'] = () => {
    throw new Error('disk full')
  }
  notes.onTextChange('Budget')
  await recording.endMeeting()
  expect(stopped).toEqual([])
  expect(state().liveError).toMatch(/^Couldn't save your notes/)

  // A changed text has to be refused anew. "Budget" is refused, "Budget: 40k" is refused too, and
  // only the second attempt with the same text stops the recording.
  notes.onTextChange('Budget: 40k')
  await recording.endMeeting()
  expect(stopped).toEqual([])
  await recording.endMeeting()
  expect(stopped).toEqual([sync.id])

  await hear(nothing)
  const saved = vi.fn((_: string, text: string) => text)
  core.answers['recording:saveNotes'] = saved
  // Saving is tried again on a timer although the meeting is over, and the text has to go to the
  // meeting that it was written in.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(saved).toHaveBeenCalledWith(sync.id, 'Budget: 40k', expect.anything())
})

test('at the beginning of a meeting, the user is reminded for nine seconds to tell the others about the recording', async () => {
  core.answers['settings:getRecordingConsent'] = () => ({ consentNotice: true }) as never
  recording.followRecording()
  await hear(running(sync))
  expect(state().consentHint).toBe(true)
  // The clock has only been advanced by zero since the hint appeared, so its nine seconds run out
  // exactly here.
  await vi.advanceTimersByTimeAsync(9000)
  expect(state().consentHint).toBe(false)

  core.answers['settings:getRecordingConsent'] = () => ({ consentNotice: false }) as never
  await hear(running(review))
  expect(state().consentHint).toBe(false)
})
