// Records meetings with the whole stand-in of the local service. The tests use a fake clock: a poll happens when a test
// calls `later`, however much time has passed by then.

import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startLocalService, type TestLocalService, testGateway } from '../../../stand-ins/testing.ts'
import type { RecordingNotice, RecordingUpdate } from '../../shared/contract/recording.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { openMainWindow } from '../../testing/main-window.ts'
import { watchFlushes } from '../../testing/power-cut.ts'
import { writeData } from '../../testing/stored-meeting.ts'

/**
 * One gateway serves the whole file. Its addresses must be in the environment before `openOmbrel`
 * imports the application's modules.
 */
const gateway = await testGateway()
Object.assign(process.env, gateway.environment)
afterAll(() => gateway.close())

useFreshHome()

/**
 * Tests that restart the application or the local service assign a new value here. The helpers
 * below read both variables when they are called, so they follow the replacement.
 */
let ombrel: Awaited<ReturnType<typeof openOmbrel>>
let localService: TestLocalService

beforeEach(async () => {
  // Promises, sockets and file access are not faked. Requests to the local service therefore still
  // get their answers while the clock stands still.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  mkdirSync(inData('data/note-taking'), { recursive: true })
  // With the notice already acknowledged, `startRecording` doesn't stop to wait for a decision.
  // The tests about consent overwrite this file.
  writeData('bot/settings.json', { consentAcknowledged: true })
  localService = await startLocalService({ conversation: 'none', gatewayUrl: gateway.url })
  await localService.signIn()
  ombrel = await openOmbrel()
})
// The gateway outlives a test, so it is reset. The local service is stopped, because each test
// starts its own.
afterEach(async () => {
  vi.useRealTimers()
  await localService.stop()
  await gateway.reset()
})

/** The modules of a freshly started application with an open main window. */
async function openOmbrel() {
  // Empties the module cache, so that state kept in modules, such as `missedPolls` or the current
  // recording, starts afresh. That is why the application's modules are imported dynamically,
  // after this line. The files in the home folder stay, so a second call within a test acts as a
  // restart of the application.
  vi.resetModules()
  const { desk, page } = await openMainWindow()
  // `received` grows during the whole life of the page, so the counts and lists built on this
  // cover everything since the application was opened, not just the last step.
  const pushed = <Payload>(event: string) =>
    page.received.filter(([channel]) => channel === event).map(([, payload]) => payload as Payload)
  // All these imports share one module cache, so `ombrel.recorder` is the same object that
  // `ombrel.pollOnce` works with.
  return {
    desk,
    ...(await import('./start-stop.ts')),
    ...(await import('./poll-once.ts')),
    ...(await import('./recorder.ts')),
    ...(await import('./pending-start.ts')),
    ...(await import('./consent-notice.ts')),
    ...(await import('./silence-watch.ts')),
    ...(await import('./unexpected-end.ts')),
    ...(await import('../foundation/running-work.ts')),
    ...(await import('./start-polling.ts')),
    ...(await import('../meetings/meeting-store.ts')),
    ...(await import('../meetings/rename-speaker.ts')),
    ...(await import('../summaries/catch-up.ts')),
    ...(await import('../knowledge/vocabulary.ts')),
    ...(await import('../chat/conversation.ts')),
    ...(await import('../windows/live-window.ts')),
    ...(await import('../windows/banner-window.ts')),
    ...(await import('./offers/offered-starts.ts')),
    ...(await import('./screen/screen-reader.ts')),
    ...(await import('../windows/consent-window.ts')),
    updates: () => pushed<RecordingUpdate>('recording:update'),
    // Throws when no update has been pushed yet, so a test has to cause or await one first.
    latest: () => pushed<RecordingUpdate>('recording:update').at(-1)!.state,
    // These are the texts sent to the main window. `systemNotices` below holds what the system
    // showed, and the two can differ.
    notices: () => pushed<RecordingNotice>('recording:notice').map(({ text }) => text),
    nudges: () => pushed<string>('permissions:nudge'),
    changes: () => pushed('connections-changed').length,
    autoEnds: () => pushed('recording:autoEnd').length,
    openedMeetings: () => pushed<string>('open-meeting'),
    systemNotices: () => desk.seat.notices().map(({ title, body }) => `${title}: ${body}`),
  }
}

/**
 * Taken while the file loads, before `beforeEach` puts the fake clock in place, so `realTime`
 * really waits even when the fake clock stands still.
 */
const startTimer = setTimeout
const realTime = (ms: number) => new Promise((resume) => startTimer(resume, ms))

function closeWindow(route: string): void {
  ombrel.desk.windows
    .all()
    .find(({ options }) => options.route === route)!
    .destroy()
}

/** Lets time pass, and then polls the local service once. */
async function later(ms: number): Promise<void> {
  // This fires the due timers but doesn't wait for the promises they start. Work begun by a timer
  // may still be under way after the poll, hence the many `vi.waitFor` calls below.
  vi.advanceTimersByTime(ms)
  await ombrel.pollOnce()
}

/**
 * The poll makes the recorder follow the session and sets `wasSeenRunning`, so the live window
 * shows it when this returns. A test that needs a recording no poll has seen must call
 * `startRecording` itself.
 */
async function record(title = 'Pilot'): Promise<string> {
  const { sessionId } = await ombrel.startRecording({ title, source: 'popover' })
  await ombrel.pollOnce()
  return sessionId
}

const inData = (path: string) => join(homedir(), '.ombrel', path)
const readJson = (path: string) => JSON.parse(readFileSync(inData(path), 'utf8'))
const recordOf = (id: string) => readJson(`data/note-taking/${id}/session.json`)
const healthOf = (id: string) => readJson(`data/note-taking/${id}/health.json`)
/**
 * The ids of the meetings that still wait for their summary.
 */
const pending = () => Object.keys(readJson('data/pending-summaries.json'))

test('a recording is marked as made on this computer, even when its folder appears only after the start', () => {
  const session = { id: '20261001-100000-ab12', title: 'Pilot' }
  const folder = `data/note-taking/${session.id}`
  // The folder doesn't exist yet, so the mark can't be written. `isMarkedHere` stays false, and
  // the `||=` in `follow` tries again at the next call, although the session is the same.
  ombrel.recorder.follow(session)
  writeData(`${folder}/session.json`, { title: session.title, status: 'recording' })
  ombrel.recorder.follow(session)
  expect(existsSync(inData(`${folder}/recorded-on.txt`))).toBe(true)
})

test('the windows show a recording from the click until it is stopped, and hear of it only when something changes', async () => {
  ombrel.addVocabularyTerm('Harborline')
  const id = await record()
  // The first update comes from `showPendingStart`, the second from the poll inside `record`.
  expect(ombrel.updates().map(({ state }) => state.starting?.title ?? state.session?.id)).toEqual([
    'Pilot',
    id,
  ])
  expect(ombrel.isLiveWindowVisible()).toBe(true)
  expect(ombrel.latest().session).toMatchObject({
    title: 'Pilot',
    systemAudioOk: true,
    health: { noAudio: false, stalled: false, daemonLost: false },
  })
  // The first request is the start of the session. The tool that is called takes the name of
  // another tool and its arguments, so the values sit two levels deep.
  const asked = await localService.asked('/mcp')
  expect(JSON.parse(asked[0]!.body).params.arguments.arguments).toEqual({
    title: 'Pilot',
    language: 'en',
    wiki: 'work',
    silence_timeout_secs: 900,
    hotwords: ['Harborline'],
  })

  // Two polls that find nothing new leave the count at 2, because `broadcastIfChanged` holds them
  // back.
  await later(1500)
  await later(1500)
  expect(ombrel.updates()).toHaveLength(2)
  await localService.say('Good morning.')
  await later(1500)
  expect(ombrel.updates().at(-1)!.segments).toMatchObject([{ channel: 'system', text: 'Good morning.' }])
  await expect(ombrel.startRecording({ title: 'Second' })).rejects.toThrow("You're already recording")
  await ombrel.setLanguage(id, 'ja')
  expect(recordOf(id).language).toBe('ja')

  await ombrel.stopRecording(id)
  await later(1500)
  expect(ombrel.latest()).toEqual({ recording: false })
  expect(recordOf(id).status).toBe('closed')
  expect(pending()).toEqual([id])
  // Gives a late explanation of the end time to appear. None may come, since the user asked for
  // this stop.
  await later(20_000)
  expect(ombrel.notices()).toEqual([])
})

test('the live transcript shows the same names as the page of the meeting', async () => {
  const id = await record()
  await localService.say('Good morning.')
  await localService.say('Morning, Ines.', 'Tomas Berg')
  await localService.say('Shall we begin?', 'mic')
  await later(1500)
  const speakers = () =>
    ombrel
      .updates()
      .at(-1)!
      .segments.map(({ speaker }) => speaker)
  // Even the line said by Tomas Berg has no name at first.
  expect(speakers()).toEqual([undefined, undefined, undefined])

  // "Others" stands for the voices of the call that have no name, so this renames the first line.
  // The line from the microphone keeps none.
  await ombrel.renameSpeaker(id, 'Others', 'Ines')
  await ombrel.renameSpeaker(id, 'Tomas Berg', 'Thomas Berg')
  await later(1500)
  expect(speakers()).toEqual(['Ines', 'Thomas Berg', undefined])
  expect(ombrel.updates().at(-1)!.segments).toEqual((await ombrel.getMeeting(id))!.segments)
})

test('a recording starts only after the consent notice is confirmed, and closing the notice cancels it', async () => {
  // Without a stored acknowledgement, the start has to wait for the notice.
  writeData('bot/settings.json', {})
  ombrel.startLivePoll()
  // Waits for the update of the first poll, so that the second one expected below can be put down
  // to the cancelled start. Both say the same, `recording: false`, which means that a cancelled
  // start pushes even an unchanged state.
  await vi.waitFor(() => expect(ombrel.updates()).toHaveLength(1))
  const closed = ombrel.startRecording({ title: 'Pilot' })
  // The expectation is attached before the window closes. Otherwise the promise could reject while
  // nobody handles it, and the test run would report that as an error.
  const isCalledOff = expect(closed).rejects.toThrow(/^cancelled: /)
  await vi.waitFor(() => expect(ombrel.getConsentNoticePayload()).toMatchObject({ mode: 'pending' }))
  // The first start still waits for the user's decision, and already blocks another one.
  await expect(ombrel.startRecording({})).rejects.toThrow('A recording is already starting')
  ombrel.desk.windows
    .all()
    .find(({ options }) => options.route === 'consent')!
    .close()
  await isCalledOff
  expect(ombrel.pendingStart()).toBeNull()
  // The live window may have been opened meanwhile, and must not go on waiting for this recording.
  await vi.waitFor(() => expect(ombrel.updates()).toHaveLength(2))
  expect(ombrel.latest()).toEqual({ recording: false })
  // The local service must not hear of a start before the user has agreed to it.
  expect(await localService.asked('/mcp')).toEqual([])

  const confirmed = ombrel.startRecording({ title: 'Pilot' })
  await vi.waitFor(() => expect(ombrel.getConsentNoticePayload()).not.toBeNull())
  ombrel.decideConsentNotice(true, { everyTime: false })
  await confirmed
  expect(readJson('bot/settings.json')).toMatchObject({ consentAcknowledged: true, consentEveryTime: false })
})

// In the last row, the string `'false'` is not the value `false` and `1` is not `true`, so neither
// setting counts and the notice appears as it does by default.
test.each([
  ['the first time', {}, true],
  ['no more once the user has confirmed it', { consentAcknowledged: true }, false],
  ['each time if the user wants that', { consentAcknowledged: true, consentEveryTime: true }, true],
  ['never if the user has switched it off', { consentNotice: false, consentEveryTime: true }, false],
  ['if its settings make no sense', { consentNotice: 'false', consentAcknowledged: 1 }, true],
])('the consent notice is shown %s', (_, stored, isShown) => {
  writeData('bot/settings.json', stored)
  // The promise is left alone, since it may wait for a decision that this test doesn't give. The
  // notice is there as soon as the call returns.
  void ombrel.confirmRecordingStart('Pilot', 'popover')
  expect(ombrel.getConsentNoticePayload() !== null).toBe(isShown)
})

// `thrown` is what the caller and the main window get. `shown` is the text kept in the pending
// start for the live window, and it can be shorter.
test.each([
  {
    when: 'the microphone is not allowed',
    answer: { capture_mode: 'not_recording', error_code: 'mic_denied', error_message: 'Microphone denied.' },
    thrown: 'Microphone denied.',
    shown: 'Allow the microphone and system audio (Settings → Privacy & permissions), then try again.',
  },
  {
    when: 'nothing is captured and the local service gives no reason',
    answer: { capture_mode: 'not_recording' },
    thrown:
      "Recording couldn't start (audio_start_failed) — check Microphone and Screen & System Audio Recording in Settings → Privacy & permissions, then try again.",
    shown: "Couldn't start: audio_start_failed",
  },
  {
    when: 'the local service creates no session',
    answer: {},
    thrown: "Recording didn't start — try again in a moment.",
    shown: "Recording didn't start — try again in a moment.",
  },
])('the user is told why a recording can’t start when $when', async ({ answer, thrown, shown }) => {
  await localService.answerTool('start_session', answer)
  await expect(ombrel.startRecording({ source: 'shortcut' })).rejects.toThrow(thrown)
  // No title was given, so the pending start carries the default one.
  expect(ombrel.pendingStart()).toEqual({ title: 'Untitled meeting', error: shown })
  expect(ombrel.notices()).toEqual([thrown])
  // `showNoRecording` adds the failed start to what it sends, so a poll doesn't wipe the reason
  // away. It would stay for ten minutes (`FAILED_MS`) unless dismissed.
  await later(1500)
  expect(ombrel.latest().starting?.error).toBe(shown)
  // Dismissing pushes nothing by itself. The windows learn of it from the next poll.
  ombrel.dismissFailedStart()
  await later(1500)
  expect(ombrel.latest()).toEqual({ recording: false })
  // A failed start must not block the next one; `record` would throw if it did.
  await record()
})

test.each([
  {
    missing: 'microphone',
    answer: { sources_failed: [{ kind: 'mic', message: 'No input device' }] },
    listed: {},
    shown: { micOk: false, micIssue: 'unavailable' },
    told: 'No microphone was found',
  },
  {
    missing: 'system audio',
    answer: { capture_mode: 'mic_only' },
    listed: { system_audio_ok: false },
    shown: { systemAudioOk: false },
    told: 'Recording your mic only',
  },
])(
  'a recording without $missing goes on, and the user is told what is missing',
  async ({ answer, listed, shown, told }) => {
    // This session exists in the prepared answers alone, so both the start and the list of active
    // sessions have to name it.
    const session_id = '2026-10-02/10-00-00_pilot'
    await localService.answerTool('start_session', { session_id, ...answer })
    const sessions = [{ session_id, title: 'Pilot', ...listed }]
    await localService.next({ path: '/v1/note-taker/audio/active', json: { sessions } })
    expect(await record()).toBe(session_id)
    expect(ombrel.latest().session).toMatchObject({ id: session_id, ...shown })
    // "No input device" matches the first pattern in `tellMicFailure` and so gives the text about
    // a missing microphone. Missing system audio goes through a nudge instead. Joining both lists
    // shows that the user is told once, by one of the two ways.
    expect([...ombrel.notices(), ...ombrel.nudges()]).toEqual([expect.stringContaining(told)])
  },
)

test('the empty meeting of a recording that could not start is deleted', async () => {
  const id = '2026-10-02/10-00-00_pilot'
  mkdirSync(inData(`data/note-taking/${id}`), { recursive: true })
  writeFileSync(inData(`data/note-taking/${id}/session.json`), '{"status":"not_recording"}')
  await localService.answerTool('start_session', { capture_mode: 'not_recording', session_id: id })
  await expect(ombrel.startRecording({})).rejects.toThrow("couldn't start")
  // The start is rejected without waiting for the deletion, so the folder may still be there for a
  // moment.
  await vi.waitFor(() => expect(existsSync(inData(`data/note-taking/${id}`))).toBe(false))
})

test('a recording that begins after its start has timed out still counts as started here', async () => {
  // This poll sets `pollBaselineTaken`. Without it, a recording found later would not count as
  // started elsewhere, and the missing notice at the end would prove nothing.
  await later(0)
  await localService.failTool('start_session', 'The operation was aborted due to timeout')
  // The title ends in a space, while the local service lists "Pilot". `claimLateStart` trims both
  // before it compares them.
  await expect(ombrel.startRecording({ title: 'Pilot ' })).rejects.toThrow('timeout')
  expect(ombrel.latest().starting?.error).toContain("didn't answer in time")
  const { session_id: id } = await localService.startMeeting({ title: 'Pilot' })
  // 1.5 seconds after the unanswered start is well within `LATE_START_MS` (90 seconds), so `greet`
  // claims the recording. That sets `isStartedHere`, which keeps the notice for foreign recordings
  // away.
  await later(1500)
  expect(ombrel.latest()).toMatchObject({ recording: true, session: { id } })
  expect(ombrel.getConsentNoticePayload()).toBeNull()
})

test('a recording that another program started is announced once, and the notice closes when it ends', async () => {
  // A recording found by the very first poll may have been running before the application started,
  // and is not announced. This poll gets that case out of the way.
  await later(0)
  const { session_id: id } = await localService.startMeeting({ title: 'Standup' })
  await later(1500)
  expect(ombrel.getConsentNoticePayload()).toEqual({ mode: 'external', title: 'Standup', sessionId: id })
  ombrel.decideConsentNotice(false)
  // `greet` runs once for each record of a recording, so another poll doesn't bring back a notice
  // that the user has closed.
  await later(1500)
  expect(ombrel.getConsentNoticePayload()).toBeNull()
  await localService.endMeeting('manual')
  await later(1500)

  await localService.startMeeting({ title: 'Retro' })
  await later(1500)
  expect(ombrel.getConsentNoticePayload()).toMatchObject({ title: 'Retro' })
  await localService.endMeeting('manual')
  await later(1500)
  // This time nobody has closed the notice. The `ended` hook that `greet` set up for the recording
  // does it.
  expect(ombrel.getConsentNoticePayload()).toBeNull()
})

test('what was said is on the disk soon after the end of a recording', async () => {
  const id = await record()
  // The watch begins before anything is said, so it covers the writes of the transcript.
  const disk = await watchFlushes(inData(`data/note-taking/${id}`))
  await localService.say('We ship on Friday.')
  await ombrel.stopRecording(id)
  await later(1500)
  // When the recording is over, `recorder.leave` asks for a flush of each file in its folder. The
  // flush comes a little later, so the test waits for it before the power goes.
  await vi.waitFor(() => expect(disk.unflushed()).toEqual([]))
  disk.cutPower()
  expect(readFileSync(inData(`data/note-taking/${id}/transcript.md`), 'utf8')).toContain('Friday')
})

test('a start waits until the recorder is set up, and says so all the time', async () => {
  await localService.next({ path: '/health', json: { python_ready: false }, times: 3 })
  const started = ombrel.startRecording({ title: 'Pilot' })
  await vi.waitFor(() => expect(ombrel.pendingStart()?.note).toContain('about 50 MB'))
  // Moves the date without firing a timer. 100 seconds are more than `PENDING_MS` (90 seconds), so
  // a start without a note would be gone by now. The note keeps this one.
  vi.setSystemTime(Date.now() + 100_000)
  expect(ombrel.pendingStart()?.note).toContain('about 50 MB')
  await vi.waitFor(() => {
    // As long as `RUNTIME_POLL_MS`, so each try ends one pause between two looks at the recorder.
    vi.advanceTimersByTime(2000)
    expect(ombrel.runningWork.isRecording).toBe(true)
  })
  await started
})

test('after a stop that failed the recording goes on, and a later unexpected end is still reported', async () => {
  const id = await record()
  // The failed stop has to take back `isStopRequested`. If that stayed set, the end further down
  // would pass for one that the user wanted, and no notice would come.
  await localService.next({ path: `/v1/note-taker/${id}/audio/stop`, status: 500 })
  await expect(ombrel.stopRecording(id)).rejects.toThrow('stop HTTP 500')
  await later(1500)
  expect(ombrel.latest().recording).toBe(true)
  await localService.endMeeting('audio_lost_912s')
  await later(1500)
  await vi.waitFor(() => expect(ombrel.notices()).toHaveLength(1))
})

test('the summary is also written when the stop fails but the recording has ended', async () => {
  const id = await record()
  const stop = `/v1/note-taker/${id}/audio/stop`
  // A held answer keeps the stop unanswered until the reset below. Meanwhile the meeting ends and
  // a poll finds it gone.
  await localService.next({ path: stop, status: 504, held: true })
  const stopped = ombrel.stopRecording(id)
  // The meeting may end only after the request has arrived, or this would test a stop that comes
  // too late.
  await vi.waitFor(async () => expect(await localService.asked(stop)).toHaveLength(1))
  await localService.endMeeting('stop_requested_12s')
  await later(1500)
  expect(ombrel.latest()).toEqual({ recording: false })
  await localService.reset()
  // Resolves rather than rejects: the recording is over, which is what the user wanted.
  await stopped
  expect(pending()).toEqual([id])
})

test.each([
  { isSeen: true, reason: 'daemon_lost' },
  { isSeen: false, reason: 'orphaned_start' },
])(
  'stopping a session that the local service has lost closes the record of the meeting ($reason)',
  async ({ isSeen, reason }) => {
    const { sessionId } = await ombrel.startRecording({})
    // The poll sets `wasSeenRunning`. A session that was seen has lost its service, while one that
    // no poll found is recorded as a start that came to nothing.
    if (isSeen) await ombrel.pollOnce()
    await localService.loseMeeting()
    await ombrel.stopRecording(sessionId)
    expect(recordOf(sessionId)).toMatchObject({ status: 'closed', ended_reason: reason })
    expect(pending()).toEqual([sessionId])
  },
)

test('after five quiet minutes a countdown begins, which ends the recording unless somebody speaks or the user cancels it', async () => {
  const id = await record()
  await later(300_000)
  const wrapAt = ombrel.latest().session?.silenceWrapAt
  // Five minutes without speech start a countdown of three.
  expect(wrapAt).toBe(Date.now() + 180_000)
  await later(60_000)
  // `silenceWrapAt` is a fixed moment, not a remaining time. A minute later it is unchanged, with
  // two minutes left.
  expect(ombrel.latest().session?.silenceWrapAt).toBe(wrapAt)
  await localService.say('Sorry, I was muted.')
  await later(1500)
  expect(ombrel.latest().session?.silenceWrapAt).toBeUndefined()

  await later(300_000)
  // Cancelling ends this countdown, although nobody has spoken.
  ombrel.snoozeSilenceWrapUp()
  await later(1500)
  expect(ombrel.latest().session?.silenceWrapAt).toBeUndefined()

  // The machine sleeps past the end of the countdown, so the user gets a whole countdown again.
  await later(300_000)
  await later(3_600_000)
  // The old countdown would have ended 57 minutes ago. It is replaced by a new one of three
  // minutes, and no end has been asked for.
  expect(ombrel.latest().session?.silenceWrapAt).toBe(Date.now() + 180_000)
  expect(ombrel.autoEnds()).toBe(0)

  // Three steps of a minute reach the end of the countdown with polls in between, unlike the
  // single leap of an hour above.
  for (let minutes = 0; minutes < 3; minutes++) await later(60_000)
  expect(ombrel.autoEnds()).toBe(1)
  // No page acts on the request in this test, so the recording goes on and the request is
  // repeated.
  await later(6000)
  expect(ombrel.autoEnds()).toBe(2)

  // When the live window is closed, a card shows the countdown.
  expect(ombrel.getBannerPayload().kind).toBe('meeting')
  closeWindow('live')
  // With the live window closed, the main process stops the recording itself. The first attempt
  // fails here, so the user must not be told that the recording was wrapped up, and the card has
  // to stay.
  await localService.next({ path: `/v1/note-taker/${id}/audio/stop`, status: 500 })
  await later(6000)
  await vi.waitFor(async () =>
    expect(await localService.asked(`/v1/note-taker/${id}/audio/stop`)).toHaveLength(1),
  )
  expect(ombrel.notices().join()).not.toContain('wrapped up')
  expect(ombrel.getBannerPayload()).toMatchObject({ kind: 'silence', title: 'Pilot' })
  // The next attempt comes after another six seconds, and this one gets through.
  await later(6000)
  await vi.waitFor(() => expect(recordOf(id).status).toBe('closed'))
  await later(1500)
  expect(ombrel.notices().at(-1)).toContain('wrapped up')

  // A user who comes back from a break starts another recording with one click.
  expect(ombrel.getBannerPayload()).toMatchObject({ kind: 'ended', meetingId: id })
  expect(await ombrel.startFromBanner()).toEqual({ ok: true })
  await later(1500)
  expect(ombrel.latest().session).toMatchObject({ title: 'Pilot' })
})

const WENT_AWAY =
  "went offline mid-meeting. Everything captured so far is saved, and the notes follow once it's back."

test('when the local service crashes, the recording counts as ended after a while, but goes on when the service is back with it', async () => {
  const id = await record()
  await localService.say('Let us begin.')
  await later(1500)
  // `SIGKILL` leaves the local service no time to close the meeting, so its files still say that
  // it is being recorded.
  process.kill(localService.pid, 'SIGKILL')
  await later(1500)
  await later(1500)
  await later(1500)
  // Three polls have gone unanswered. `LOST_AFTER_MISSES` is 4, so the next one makes the
  // difference.
  expect(ombrel.latest().session?.health?.daemonLost).toBe(false)
  await later(1500)
  expect(ombrel.latest().session?.health?.daemonLost).toBe(true)
  // The segments of the last update are sent again, so the transcript stays on the screen while
  // the service is away.
  expect(ombrel.updates().at(-1)!.segments).toHaveLength(1)
  // Adds 19 misses to the four above. That makes 23, one short of `GIVE_UP_AFTER_MISSES` (4 + 20 =
  // 24), and the poll after the loop gives up.
  for (let misses = 5; misses < 24; misses++) await later(1500)
  expect(ombrel.runningWork.isRecording).toBe(true)
  await later(1500)
  expect(ombrel.runningWork.isRecording).toBe(false)
  expect(ombrel.latest()).toEqual({ recording: false })
  await vi.waitFor(() => expect(ombrel.notices().at(-1)).toContain(WENT_AWAY))
  expect(recordOf(id)).toMatchObject({ status: 'closed', ended_reason: 'daemon_lost' })
  expect(healthOf(id)).toMatchObject({ daemonLost: 1, endedUnexpectedly: true })
  expect(pending()).toEqual([id])

  // The local service comes back on another port and still has the session.
  localService = await startLocalService({ conversation: 'none', gatewayUrl: gateway.url })
  const sessions = [{ session_id: id, title: 'Pilot', started_at: recordOf(id).started_at }]
  // With `times: 0`, the answer holds for every request from now on.
  await localService.next({ path: '/v1/note-taker/audio/active', json: { sessions }, times: 0 })
  await later(1500)
  expect(ombrel.latest()).toMatchObject({ recording: true, session: { id } })
  await vi.waitFor(() => expect(recordOf(id).status).toBe('recording'))
  // The meeting goes on, so the summary that was waiting is called off.
  expect(pending()).toEqual([])
})

test('when the computer stops in the middle of a recording, the user hears of that after the next start, and the summary follows', async () => {
  const id = await record()
  await localService.say('We sign on Friday.')
  await localService.loseMeeting()
  // The data folder is kept while the modules are new, as after a restart of the computer. What
  // the application knows about the broken recording now comes from the files.
  ombrel = await openOmbrel()
  // The two modules don't know each other, so the test connects them itself.
  ombrel.brokenOffFound.on(ombrel.explainBrokenOff)
  await ombrel.pollOnce()
  await ombrel.resumePendingSummaries()
  // A session that isn't listed right after the start may still turn up, so the meeting is not
  // closed yet.
  expect(recordOf(id).status).toBe('recording')

  // 20 steps of 15 seconds, with a poll after each.
  for (let minutes = 0; minutes < 5; minutes += 0.25) await later(15_000)
  await vi.waitFor(() =>
    expect(ombrel.notices()).toEqual([expect.stringMatching(/^"Pilot" was still being recorded when/)]),
  )
  // The notice names the meeting, so a click opens that page and not just the main window.
  ombrel.desk.seat.notices()[0]!.click()
  expect(ombrel.openedMeetings()).toEqual([id])
  expect(await ombrel.getMeeting(id)).toMatchObject({
    status: 'closed',
    health: { endedUnexpectedly: true, endedAt: recordOf(id).ended_at },
  })
  // One sentence is too little for a summary. The file records that, so the matter is settled
  // without one.
  await vi.waitFor(() =>
    expect(readJson(`data/note-taking/${id}/finalize.json`)).toMatchObject({ tooShort: true }),
  )
})

test('what was begun for a recording ends with it when the local service crashes', async () => {
  const id = await record()
  // The countdown shows on a card only while the live window is closed.
  closeWindow('live')
  await later(300_000)
  await later(1500)
  expect(ombrel.getBannerPayload().kind).toBe('silence')
  await vi.waitFor(async () => expect(await ombrel.screenTextState(id)).toMatchObject({ on: true }))

  process.kill(localService.pid, 'SIGKILL')
  // 24 misses reach `GIVE_UP_AFTER_MISSES`. `recorder.giveUp` then fires the `ended` hook, which
  // takes down both the card and the reading of the screen, though no module asks about the end by
  // itself.
  for (let misses = 0; misses < 24; misses++) await later(1500)
  expect(ombrel.getBannerPayload().kind).toBe('meeting')
  expect(await ombrel.screenTextState(id)).toMatchObject({ on: false })
})

test('after a restart in the middle of a recording, its screen is read on, unless the user has switched that off', async () => {
  const id = await record()
  const isRead = async () => (await ombrel.screenTextState(id)).on
  const restart = async () => {
    // Loading new modules doesn't stop what the old ones are doing. The old reader has to be ended
    // by hand, as it is when the application quits.
    ombrel.endScreenReading('quit')
    ombrel = await openOmbrel()
    await ombrel.pollOnce()
  }
  await vi.waitFor(async () => expect(await isRead()).toBe(true))
  await restart()
  await vi.waitFor(async () => expect(await isRead()).toBe(true))
  await ombrel.setScreenText(id, false)
  await restart()
  // That something doesn't start can't be waited for, so the reader gets a moment of real time in
  // which it could.
  await realTime(100)
  expect(await isRead()).toBe(false)
})

test('pages are told when the local service is away and when it is back, and then the missing summary is written', async () => {
  const id = await record()
  // Repeated so that there is enough speech for a summary.
  await localService.say('We offer the pilot for sixteen and a half thousand euros. '.repeat(4))
  await later(1500)
  await localService.stop()
  await later(1500)
  // A single miss may be chance. The second reaches `AWAY_AFTER_MISSES`, and later misses don't
  // push again.
  expect(ombrel.changes()).toBe(0)
  await later(1500)
  expect(ombrel.changes()).toBe(1)
  // 22 more misses make 24, at which the recording is given up and its summary begins to wait.
  for (let misses = 2; misses < 24; misses++) await later(1500)
  await vi.waitFor(() => expect(pending()).toEqual([id]))

  localService = await startLocalService({ conversation: 'none', gatewayUrl: gateway.url })
  await later(1500)
  expect(ombrel.changes()).toBe(2)
  // The answer has to be ready before the clock moves, because the next step sets off the request.
  await gateway.say('{"summary": "They talked about a pilot."}', 'action_items')
  // As long as `CATCH_UP_MS`, the pause between the return of the service and the call of
  // `resumePendingSummaries`.
  await later(15_000)
  await vi.waitFor(async () => {
    expect((await ombrel.getMeeting(id))?.summary).toBe('They talked about a pilot.')
  })
})

test('a restarted local service that lists its session a moment late has lost nothing', async () => {
  const id = await record()
  // Applies to one request. The poll after it gets the real list, which still has the session.
  await localService.next({ path: '/v1/note-taker/audio/active', json: { sessions: [] } })
  await later(1500)
  expect(ombrel.latest()).toEqual({ recording: false })
  await later(1500)
  expect(ombrel.latest().session?.id).toBe(id)
  // The asynchronous form lets promises run between the timers, so a delayed report of the end
  // would get its chance to appear here.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(ombrel.notices()).toEqual([])
  expect(recordOf(id).status).toBe('recording')
})

/** The sessions that the local service lists from now on, until it is reset. */
async function lists(...ids: string[]): Promise<void> {
  // Removes the answers set before. Without this, a second call could leave the earlier list in
  // force.
  await localService.reset()
  const sessions = ids.map((session_id) => ({ session_id, title: session_id }))
  await localService.next({ path: '/v1/note-taker/audio/active', json: { sessions }, times: 0 })
}

const OTHER = '2026-10-02/09-00-00_other'

test('the live window stays with its recording, whatever other sessions the local service lists', async () => {
  const earlier = await record()
  await ombrel.stopRecording(earlier)
  const id = await record()
  // The wanted session is listed behind one that the user has stopped, behind a foreign one, and
  // ahead of it. Its place in the list must not matter.
  for (const listed of [
    [earlier, id],
    [OTHER, id],
    [id, OTHER],
  ]) {
    await lists(...listed)
    await later(1500)
    expect(ombrel.latest().session?.id).toBe(id)
  }
  // The recording is missing from the list for a moment, and then listed beside the one that took its place.
  await lists(OTHER)
  await later(1500)
  expect(ombrel.latest().session?.id).toBe(OTHER)
  // For one poll, `id` was left in favour of the other session. Now that it is listed again, it
  // must not be closed or reported as ended.
  await lists(OTHER, id)
  await later(1500)
  await vi.advanceTimersByTimeAsync(20_000)
  expect(recordOf(id).status).toBe('recording')
  expect(ombrel.notices()).toEqual([])
})

test('a recording that the local service lists late, or not for a while, goes on', async () => {
  await lists()
  const id = await record('Untitled meeting')
  // The three looks cover nine seconds in which a recording just started here is shown although
  // the list is empty. The next test shows that this patience is over after twelve.
  for (let looks = 0; looks < 3; looks++) {
    await later(3000)
    expect(ombrel.latest().session?.id).toBe(id)
  }
  await lists(id)
  await later(1500)
  // Once the list has named the recording, there is no such patience: the first poll that misses
  // it shows it as ended.
  await lists()
  await later(1500)
  expect(ombrel.latest()).toEqual({ recording: false })
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(15_000)
    expect(recordOf(id).ended_reason).toBe('daemon_lost')
  })
  // Even after the record was closed as lost, the recording is taken up again when it is listed.
  await lists(id)
  await later(1500)
  await vi.waitFor(() => expect(recordOf(id).status).toBe('recording'))
  expect(ombrel.latest().session?.id).toBe(id)
})

test('the user is told when the local service never lists the recording that it has started', async () => {
  await lists()
  const id = await record()
  await later(12_000)
  expect(ombrel.latest()).toEqual({ recording: false })
  // Listing the meetings before the reason for the end is known changes nothing.
  vi.advanceTimersByTime(10_000)
  // Reading the list must not close the meeting while the reason for its end is still being looked
  // for.
  expect(await ombrel.listMeetings()).toMatchObject([{ id, status: 'recording' }])
  await vi.waitFor(() => {
    vi.advanceTimersByTime(15_000)
    expect(ombrel.notices().at(-1)).toContain('stopped on its own')
  })
  expect(recordOf(id)).toMatchObject({ status: 'closed', ended_reason: 'daemon_lost' })
})

// Four misses equal `LOST_AFTER_MISSES`, so the user hears that the service went away. After a
// single miss nothing points to that, and the notice speaks of the recording alone.
test.each([
  { misses: 1, notice: 'stopped on its own' },
  { misses: 4, notice: WENT_AWAY },
])(
  'when the local service comes back without the session, the record of the meeting is closed: after $misses missed polls',
  async (back) => {
    const id = await record()
    process.kill(localService.pid, 'SIGKILL')
    for (let miss = 0; miss < back.misses; miss++) await later(1500)
    localService = await startLocalService({ conversation: 'none', gatewayUrl: gateway.url })
    await later(1500)
    expect(ombrel.latest()).toEqual({ recording: false })
    await vi.waitFor(() => {
      vi.advanceTimersByTime(15_000)
      expect(recordOf(id)).toMatchObject({ status: 'closed', ended_reason: 'daemon_lost' })
    })
    await vi.waitFor(() => expect(ombrel.notices().at(-1)).toContain(back.notice))
    expect(pending()).toEqual([id])
  },
)

// `code` is set for the ends that count as unexpected: they are marked in the health file and
// reported as errors. With `ws_closed`, speech makes the difference. If something was transcribed,
// the network can't have blocked the service from the start, so the general notice is used.
test.each([
  { reason: 'manual', notice: 'An AI assistant connected to Ombrel ended "Pilot".' },
  { reason: 'manual', byOurAssistant: true, notice: null },
  { reason: 'auto_silence_900s', notice: 'Nobody has spoken for a while, so the recording was wrapped up.' },
  { reason: 'audio_lost_912s', notice: 'Recording of "Pilot" stopped on its own', code: 'audio_lost' },
  {
    reason: 'ws_closed',
    notice: "couldn't reach its transcription service from this network",
    code: 'ws_closed',
  },
  { reason: 'ws_closed', hasSpeech: true, notice: 'stopped on its own', code: 'ws_closed' },
])('the user is told why a recording ended that they did not stop: $reason', async (end) => {
  const id = await record()
  if (end.hasSpeech) await localService.say('Hello?')
  await later(1500)
  // Has to come before the end, because the reason "manual" alone would look like the work of a
  // foreign assistant.
  if (end.byOurAssistant) await ombrel.markAppAssistantEnd('latest')
  await localService.endMeeting(end.reason)
  await later(1500)
  await vi.waitFor(() => expect(pending()).toEqual([id]))
  expect(ombrel.notices()).toEqual(end.notice ? [expect.stringContaining(end.notice)] : [])
  if (end.byOurAssistant) {
    // The user has asked for the end in the chat, and waits for the summary there.
    await vi.waitFor(async () => {
      vi.advanceTimersByTime(1500)
      expect((await ombrel.conversation()).rows).toMatchObject([{ meetingId: id }])
    })
  }
  // A recording that ended for silence has a card, which offers to go on, and needs no notification.
  const isSilent = end.reason.startsWith('auto_silence')
  expect(ombrel.getBannerPayload().kind).toBe(isSilent ? 'ended' : 'meeting')
  // The live window is open here, and `notifyBySystem` would then stay silent about a running
  // recording. The notice comes through because it names the meeting.
  expect(ombrel.systemNotices()).toHaveLength(end.notice && !isSilent ? 1 : 0)
  expect(healthOf(id).endedUnexpectedly).toBe(end.code ? true : undefined)
  if (!end.code) return
  await vi.waitFor(async () => {
    vi.advanceTimersByTime(1500)
    const [report] = await gateway.asked('/v1/errors/report')
    expect(JSON.parse(report!.body)).toMatchObject({ kind: 'recording', code: end.code })
  })
})

test('missing sound and stalled captions are reported once each, and stored with the meeting', async () => {
  const id = await record()
  await later(26_000)
  expect(ombrel.latest().session?.health?.noAudio).toBe(true)
  // After 26 seconds the live window already shows the problem, but the user is not notified yet.
  // That happens by 77.5 seconds (26 + 50 + 1.5).
  expect(ombrel.notices()).toEqual([])
  await later(50_000)
  await later(1500)
  expect(ombrel.notices()).toEqual([expect.stringContaining('No audio is coming through yet')])
  expect(healthOf(id)).toEqual({ systemAudioOk: true, noAudio: true })

  // Each sentence clears the warnings, and the 91 seconds after it let the captions stall again.
  for (const sentence of ['One.', 'Two.']) {
    await localService.say(sentence)
    await later(1500)
    expect(ombrel.latest().session?.health).toMatchObject({ noAudio: false, stalled: false })
    await later(91_000)
    await later(1500)
    expect(ombrel.latest().session?.health?.stalled).toBe(true)
  }
  expect(healthOf(id)).toEqual({ systemAudioOk: true, noAudio: false, stalls: 2 })
  // One notice for the missing sound and one for the captions. The second stall is counted in the
  // file but not announced again.
  expect(ombrel.notices()).toHaveLength(2)
})

async function titlesAsked(): Promise<number> {
  const calls = await gateway.asked('/v1/deepseek')
  // Other requests to the model use the same path, so the wording of the prompt tells them apart.
  return calls.filter(({ body }) => body.includes('Name this meeting.')).length
}

test('a meeting without a name gets a title from what was said, unless somebody names it meanwhile', async () => {
  // A name like this says nothing about the content and counts as no name.
  const id = await record('Zoom meeting')
  await localService.say('We agreed on the price for the pilot at Harborline. '.repeat(8))
  // Nothing is left of this answer once its quotation marks are removed, so the old title has to
  // stay and a later attempt is needed.
  await gateway.say('“”', 'Name this meeting.')
  await later(610_000)
  await vi.waitFor(async () => expect(await titlesAsked()).toBe(1))
  expect(recordOf(id).title).toBe('Zoom meeting')

  // The spaces and quotation marks around the answer must not get into the title.
  await gateway.say(' "Harborline pilot price" ', 'Name this meeting.')
  await localService.say('And that is it.')
  await vi.waitFor(async () => {
    await later(1500)
    expect(recordOf(id).title).toBe('Harborline pilot price')
  })
  await ombrel.stopRecording(id)

  const named = await record('Meeting')
  const choices = [{ message: { content: 'Customer letters' } }]
  // The delay leaves time to rename the meeting while the request is under way.
  await gateway.next({ path: '/v1/deepseek', having: 'Name this', json: { choices }, delayMs: 200 })
  await localService.say('Now to the second point of today: who writes to the customers? '.repeat(8))
  await later(610_000)
  await ombrel.setMeetingTitle(named, 'Letters')
  // The empty answer, the good one and this one make three.
  await vi.waitFor(async () => expect(await titlesAsked()).toBe(3))
  // Longer than the delay of 200 milliseconds, so the late title has arrived by now and could have
  // replaced the user's.
  await realTime(300)
  expect(recordOf(named).title).toBe('Letters')
  // The local service goes on listing the old name.
  await later(1500)
  expect(ombrel.latest().session?.title).toBe('Letters')
  // `titleOf` prefers the name in the meeting's own file to the one that the service lists.
  expect(await ombrel.recorder.running()).toMatchObject({ id: named, title: 'Letters' })
})

test('polls never overlap, and one comes at once when a sentence is finished', async () => {
  ombrel.startLivePoll()
  await ombrel.startRecording({ title: 'Pilot' })
  await vi.waitFor(() => expect(ombrel.latest().recording).toBe(true))
  const looks = async () => (await localService.asked('/v1/note-taker/audio/active')).length
  // Session ids begin with the year, so this path fits a request about the recording itself. The
  // sentence is said only after that request has arrived.
  await vi.waitFor(async () => expect(await localService.asked('/v1/note-taker/2')).toHaveLength(1))
  await localService.say('Good morning.')
  // The fake clock stands still here, so no regular poll can have brought this.
  while (ombrel.updates().at(-1)!.segments.length === 0) await realTime(10)

  // The next poll hangs on this answer for the rest of the test.
  await localService.next({ path: '/v1/note-taker/audio/active', held: true })
  const before = await looks()
  vi.advanceTimersByTime(1500)
  // The poll has to be under way before the clock moves on.
  while ((await looks()) === before) await realTime(10)
  // Time for three more polls of 1.5 seconds each. The real pause below lets one that was wrongly
  // sent arrive and be counted.
  vi.advanceTimersByTime(4500)
  await realTime(50)
  expect(await looks()).toBe(before + 1)
})
