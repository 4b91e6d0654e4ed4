// The application records with the whole stand-in of the local service. The application's clock is the test's: a poll
// happens when the test looks, however late it is by then.

import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startDaemon, type TestDaemon, testGateway } from '../../../stand-ins/testing.ts'
import type { RecordingNotice, RecordingUpdate } from '../../shared/contract/recording.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { openMainWindow } from '../../testing/main-window.ts'
import { writeData } from '../../testing/stored-meeting.ts'

const gateway = await testGateway()
Object.assign(process.env, gateway.environment)
afterAll(() => gateway.close())

useFreshHome()

let ombrel: Awaited<ReturnType<typeof openOmbrel>>
let daemon: TestDaemon

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  mkdirSync(inData('data/note-taking'), { recursive: true })
  writeData('bot/settings.json', { consentAcknowledged: true })
  daemon = await startDaemon({ conversation: 'none', gatewayUrl: gateway.url })
  ombrel = await openOmbrel()
})
afterEach(async () => {
  vi.useRealTimers()
  await daemon.stop()
  await gateway.reset()
})

/** The recording room as a new start of the application has it, with an open main window. */
async function openOmbrel() {
  vi.resetModules()
  const { desk, page } = await openMainWindow()
  const pushed = <Payload>(event: string) =>
    page.received.filter(([channel]) => channel === event).map(([, payload]) => payload as Payload)
  return {
    desk,
    ...(await import('./start-stop.ts')),
    ...(await import('./poll-once.ts')),
    ...(await import('./start-shell.ts')),
    ...(await import('./consent-notice.ts')),
    ...(await import('./silence-watch.ts')),
    ...(await import('./unexpected-end.ts')),
    ...(await import('../foundation/running-work.ts')),
    ...(await import('./start-polling.ts')),
    ...(await import('../meetings/meeting-store.ts')),
    ...(await import('../meetings/speakers/rename-speaker.ts')),
    ...(await import('../knowledge/vocabulary.ts')),
    ...(await import('../windows/live-window.ts')),
    ...(await import('../windows/banner-window.ts')),
    ...(await import('./offers/offered-starts.ts')),
    ...(await import('../windows/consent-window.ts')),
    updates: () => pushed<RecordingUpdate>('recording:update'),
    latest: () => pushed<RecordingUpdate>('recording:update').at(-1)!.state,
    notices: () => pushed<RecordingNotice>('recording:notice').map(({ text }) => text),
    nudges: () => pushed<string>('permissions:nudge'),
    changes: () => pushed('connections-changed').length,
    autoEnds: () => pushed('recording:autoEnd').length,
    systemNotices: () => desk.seat.notices().map(({ title, body }) => `${title}: ${body}`),
  }
}

const startTimer = setTimeout
const realTime = (ms: number) => new Promise((resume) => startTimer(resume, ms))

function closeWindow(route: string): void {
  ombrel.desk.windows
    .all()
    .find(({ options }) => options.route === route)!
    .destroy()
}

/** Lets time pass and looks once. */
async function later(ms: number): Promise<void> {
  vi.advanceTimersByTime(ms)
  await ombrel.pollOnce()
}

async function record(title = 'Pilot'): Promise<string> {
  const { sessionId } = await ombrel.startRecording({ title, source: 'popover' })
  await ombrel.pollOnce()
  return sessionId
}

const inData = (path: string) => join(homedir(), '.ombrel', path)
const readJson = (path: string) => JSON.parse(readFileSync(inData(path), 'utf8'))
const recordOf = (id: string) => readJson(`data/note-taking/${id}/session.json`)
const healthOf = (id: string) => readJson(`data/note-taking/${id}/health.json`)
const pending = () => Object.keys(readJson('data/pending-summaries.json'))

test('a recording is shown from the click on, told to the windows when something changes, and stopped', async () => {
  ombrel.addVocabularyTerm('Harborline')
  const id = await record()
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
  const asked = await daemon.asked('/mcp')
  expect(JSON.parse(asked[0]!.body).params.arguments.arguments).toEqual({
    title: 'Pilot',
    language: 'en',
    wiki: 'work',
    silence_timeout_secs: 900,
    hotwords: ['Harborline'],
  })

  await later(1500)
  await later(1500)
  expect(ombrel.updates()).toHaveLength(2)
  await daemon.say('Good morning.')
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
  await later(20_000)
  expect(ombrel.notices()).toEqual([])
})

test('the live transcript has the names that the meeting has on its page', async () => {
  const id = await record()
  await daemon.say('Good morning.')
  await daemon.say('Morning, Ines.', 'Tomas Berg')
  await daemon.say('Shall we begin?', 'mic')
  await later(1500)
  const speakers = () =>
    ombrel
      .updates()
      .at(-1)!
      .segments.map(({ speaker }) => speaker)
  expect(speakers()).toEqual([undefined, undefined, undefined])

  await ombrel.renameSpeaker(id, 'Others', 'Ines')
  await ombrel.renameSpeaker(id, 'Tomas Berg', 'Thomas Berg')
  await later(1500)
  expect(speakers()).toEqual(['Ines', 'Thomas Berg', undefined])
  expect(ombrel.updates().at(-1)!.segments).toEqual((await ombrel.getMeeting(id))!.segments)
})

test('a start waits for the consent notice, and closing the notice calls it off', async () => {
  writeData('bot/settings.json', {})
  const closed = ombrel.startRecording({ title: 'Pilot' })
  const isCalledOff = expect(closed).rejects.toThrow(/^cancelled: /)
  await vi.waitFor(() => expect(ombrel.getConsentNoticePayload()).toMatchObject({ mode: 'pending' }))
  await expect(ombrel.startRecording({})).rejects.toThrow('A recording is already starting')
  ombrel.desk.windows
    .all()
    .find(({ options }) => options.route === 'consent')!
    .close()
  await isCalledOff
  expect(ombrel.startingShell()).toBeNull()
  expect(await daemon.asked('/mcp')).toEqual([])

  const confirmed = ombrel.startRecording({ title: 'Pilot' })
  await vi.waitFor(() => expect(ombrel.getConsentNoticePayload()).not.toBeNull())
  ombrel.decideConsentNotice(true, { everyTime: false })
  await confirmed
  expect(readJson('bot/settings.json')).toMatchObject({ consentAcknowledged: true, consentEveryTime: false })
})

test.each([
  {
    when: 'the microphone is not allowed',
    answer: { capture_mode: 'not_recording', error_code: 'mic_denied', error_message: 'Microphone denied.' },
    thrown: 'Microphone denied.',
    shown: 'Allow the microphone and system audio (Settings → Privacy & permissions), then try again.',
  },
  {
    when: 'nothing is captured and nobody says why',
    answer: { capture_mode: 'not_recording' },
    thrown:
      "Recording couldn't start (audio_start_failed) — check Microphone and Screen & System Audio Recording in Settings → Privacy & permissions, then try again.",
    shown: "Couldn't start: audio_start_failed",
  },
  {
    when: 'there is no session',
    answer: {},
    thrown: "Recording didn't start — try again in a moment.",
    shown: "Recording didn't start — try again in a moment.",
  },
])('a start fails with a reason when $when', async ({ answer, thrown, shown }) => {
  await daemon.answerTool('start_session', answer)
  await expect(ombrel.startRecording({ source: 'shortcut' })).rejects.toThrow(thrown)
  expect(ombrel.startingShell()).toEqual({ title: 'Untitled meeting', error: shown })
  expect(ombrel.notices()).toEqual([thrown])
  await later(1500)
  expect(ombrel.latest().starting?.error).toBe(shown)
  ombrel.dismissFailedStart()
  await later(1500)
  expect(ombrel.latest()).toEqual({ recording: false })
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
])('a recording without $missing runs, and the user hears of it', async ({ answer, listed, shown, told }) => {
  const session_id = '2026-10-02/10-00-00_pilot'
  await daemon.answerTool('start_session', { session_id, ...answer })
  const sessions = [{ session_id, title: 'Pilot', ...listed }]
  await daemon.next({ path: '/v1/note-taker/audio/active', json: { sessions } })
  expect(await record()).toBe(session_id)
  expect(ombrel.latest().session).toMatchObject({ id: session_id, ...shown })
  expect([...ombrel.notices(), ...ombrel.nudges()]).toEqual([expect.stringContaining(told)])
})

test('the meeting that a refused start has left behind is deleted', async () => {
  const id = '2026-10-02/10-00-00_pilot'
  mkdirSync(inData(`data/note-taking/${id}`), { recursive: true })
  writeFileSync(inData(`data/note-taking/${id}/session.json`), '{"status":"not_recording"}')
  await daemon.answerTool('start_session', { capture_mode: 'not_recording', session_id: id })
  await expect(ombrel.startRecording({})).rejects.toThrow("couldn't start")
  await vi.waitFor(() => expect(existsSync(inData(`data/note-taking/${id}`))).toBe(false))
})

test('a start that was given up but registers late is still our own', async () => {
  await later(0)
  await daemon.failTool('start_session', 'The operation was aborted due to timeout')
  await expect(ombrel.startRecording({ title: 'Pilot ' })).rejects.toThrow('timeout')
  expect(ombrel.latest().starting?.error).toContain("didn't answer in time")
  const { session_id: id } = await daemon.startMeeting({ title: 'Pilot' })
  await later(1500)
  expect(ombrel.latest()).toMatchObject({ recording: true, session: { id } })
  expect(ombrel.getConsentNoticePayload()).toBeNull()
})

test('a recording that something else started is announced once, until it ends', async () => {
  await later(0)
  const { session_id: id } = await daemon.startMeeting({ title: 'Standup' })
  await later(1500)
  expect(ombrel.getConsentNoticePayload()).toEqual({ mode: 'external', title: 'Standup', sessionId: id })
  ombrel.decideConsentNotice(false)
  await later(1500)
  expect(ombrel.getConsentNoticePayload()).toBeNull()
  await daemon.endMeeting('manual')
  await later(1500)

  await daemon.startMeeting({ title: 'Retro' })
  await later(1500)
  expect(ombrel.getConsentNoticePayload()).toMatchObject({ title: 'Retro' })
  await daemon.endMeeting('manual')
  await later(1500)
  expect(ombrel.getConsentNoticePayload()).toBeNull()
})

test('the recorder is still being set up: the start waits and says so for as long as it takes', async () => {
  await daemon.next({ path: '/health', json: { python_ready: false }, times: 3 })
  const started = ombrel.startRecording({ title: 'Pilot' })
  await vi.waitFor(() => expect(ombrel.startingShell()?.note).toContain('about 50 MB'))
  vi.setSystemTime(Date.now() + 100_000)
  expect(ombrel.startingShell()?.note).toContain('about 50 MB')
  await vi.waitFor(() => {
    vi.advanceTimersByTime(2000)
    expect(ombrel.runningWork.isRecording).toBe(true)
  })
  await started
})

test('a stop that fails leaves the recording running, and its end is still noticed', async () => {
  const id = await record()
  await daemon.next({ path: `/v1/note-taker/${id}/audio/stop`, status: 500 })
  await expect(ombrel.stopRecording(id)).rejects.toThrow('stop HTTP 500')
  await later(1500)
  expect(ombrel.latest().recording).toBe(true)
  await daemon.endMeeting('audio_lost_912s')
  await later(1500)
  await vi.waitFor(() => expect(ombrel.notices()).toHaveLength(1))
})

test('a stop that fails after the recording has ended has the minutes written like any other', async () => {
  const id = await record()
  const stop = `/v1/note-taker/${id}/audio/stop`
  await daemon.next({ path: stop, status: 504, held: true })
  const stopped = ombrel.stopRecording(id)
  await vi.waitFor(async () => expect(await daemon.asked(stop)).toHaveLength(1))
  await daemon.endMeeting('stop_requested_12s')
  await later(1500)
  expect(ombrel.latest()).toEqual({ recording: false })
  await daemon.reset()
  await stopped
  expect(pending()).toEqual([id])
})

test.each([
  { isSeen: true, reason: 'daemon_lost' },
  { isSeen: false, reason: 'orphaned_start' },
])(
  'a stop closes the record of a session that the service has lost ($reason)',
  async ({ isSeen, reason }) => {
    const { sessionId } = await ombrel.startRecording({})
    if (isSeen) await ombrel.pollOnce()
    await daemon.loseMeeting()
    await ombrel.stopRecording(sessionId)
    expect(recordOf(sessionId)).toMatchObject({ status: 'closed', ended_reason: reason })
    expect(pending()).toEqual([sessionId])
  },
)

test('five quiet minutes start a countdown, which speech and the user cancel and which ends the meeting', async () => {
  const id = await record()
  await later(300_000)
  const wrapAt = ombrel.latest().session?.silenceWrapAt
  expect(wrapAt).toBe(Date.now() + 180_000)
  await later(60_000)
  expect(ombrel.latest().session?.silenceWrapAt).toBe(wrapAt)
  await daemon.say('Sorry, I was muted.')
  await later(1500)
  expect(ombrel.latest().session?.silenceWrapAt).toBeUndefined()

  await later(300_000)
  ombrel.snoozeSilenceWrapUp()
  await later(1500)
  expect(ombrel.latest().session?.silenceWrapAt).toBeUndefined()

  // The machine sleeps over the end of the countdown: whoever wakes it has the whole time again.
  await later(300_000)
  await later(3_600_000)
  expect(ombrel.latest().session?.silenceWrapAt).toBe(Date.now() + 180_000)
  expect(ombrel.autoEnds()).toBe(0)

  for (let minutes = 0; minutes < 3; minutes++) await later(60_000)
  expect(ombrel.autoEnds()).toBe(1)
  await later(6000)
  expect(ombrel.autoEnds()).toBe(2)

  // Without a live window the countdown shows on a card.
  expect(ombrel.getBannerPayload().kind).toBe('meeting')
  closeWindow('live')
  await daemon.next({ path: `/v1/note-taker/${id}/audio/stop`, status: 500 })
  await later(6000)
  await vi.waitFor(async () => expect(await daemon.asked(`/v1/note-taker/${id}/audio/stop`)).toHaveLength(1))
  expect(ombrel.notices().join()).not.toContain('wrapped up')
  expect(ombrel.getBannerPayload()).toMatchObject({ kind: 'silence', title: 'Pilot' })
  await later(6000)
  await vi.waitFor(() => expect(recordOf(id).status).toBe('closed'))
  await later(1500)
  expect(ombrel.notices().at(-1)).toContain('wrapped up')

  // Whoever comes back from a break records on with one press.
  expect(ombrel.getBannerPayload()).toMatchObject({ kind: 'ended', meetingId: id })
  expect(await ombrel.startFromBanner()).toEqual({ ok: true })
  await later(1500)
  expect(ombrel.latest().session).toMatchObject({ title: 'Pilot' })
})

const WENT_AWAY =
  "went offline mid-meeting. Everything captured so far is saved, and the notes follow once it's back."

test('a service that dies in the middle of a meeting is waited for, then given up, and welcome back', async () => {
  const id = await record()
  await daemon.say('Let us begin.')
  await later(1500)
  process.kill(daemon.pid, 'SIGKILL')
  await later(1500)
  await later(1500)
  await later(1500)
  expect(ombrel.latest().session?.health?.daemonLost).toBe(false)
  await later(1500)
  expect(ombrel.latest().session?.health?.daemonLost).toBe(true)
  expect(ombrel.updates().at(-1)!.segments).toHaveLength(1)
  for (let misses = 5; misses < 24; misses++) await later(1500)
  expect(ombrel.runningWork.isRecording).toBe(true)
  await later(1500)
  expect(ombrel.runningWork.isRecording).toBe(false)
  expect(ombrel.latest()).toEqual({ recording: false })
  await vi.waitFor(() => expect(ombrel.notices().at(-1)).toContain(WENT_AWAY))
  expect(recordOf(id)).toMatchObject({ status: 'closed', ended_reason: 'daemon_lost' })
  expect(healthOf(id)).toMatchObject({ daemonLost: 1, endedUnexpectedly: true })
  expect(pending()).toEqual([id])

  // It comes back under another port and has the session still.
  daemon = await startDaemon({ conversation: 'none', gatewayUrl: gateway.url })
  const sessions = [{ session_id: id, title: 'Pilot', started_at: recordOf(id).started_at }]
  await daemon.next({ path: '/v1/note-taker/audio/active', json: { sessions }, times: 0 })
  await later(1500)
  expect(ombrel.latest()).toMatchObject({ recording: true, session: { id } })
  await vi.waitFor(() => expect(recordOf(id).status).toBe('recording'))
  expect(pending()).toEqual([])
})

test('pages hear of a service that is away and of its return, and what waited for it is summarized', async () => {
  const id = await record()
  await daemon.say('We offer the pilot for sixteen and a half thousand euros. '.repeat(4))
  await later(1500)
  await daemon.stop()
  await later(1500)
  expect(ombrel.changes()).toBe(0)
  await later(1500)
  expect(ombrel.changes()).toBe(1)
  for (let misses = 2; misses < 24; misses++) await later(1500)
  await vi.waitFor(() => expect(pending()).toEqual([id]))

  daemon = await startDaemon({ conversation: 'none', gatewayUrl: gateway.url })
  await daemon.signIn()
  await later(1500)
  expect(ombrel.changes()).toBe(2)
  await gateway.say('{"summary": "They talked about a pilot."}', 'action_items')
  await later(15_000)
  await vi.waitFor(async () => {
    expect((await ombrel.getMeeting(id))?.summary).toBe('They talked about a pilot.')
  })
})

test('a service that comes back before it finds its session again has lost nothing', async () => {
  const id = await record()
  await daemon.next({ path: '/v1/note-taker/audio/active', json: { sessions: [] } })
  await later(1500)
  expect(ombrel.latest()).toEqual({ recording: false })
  await later(1500)
  expect(ombrel.latest().session?.id).toBe(id)
  await vi.advanceTimersByTimeAsync(20_000)
  expect(ombrel.notices()).toEqual([])
  expect(recordOf(id).status).toBe('recording')
})

/** What the service lists from now on, until its script is taken back. */
async function lists(...ids: string[]): Promise<void> {
  await daemon.reset()
  const sessions = ids.map((session_id) => ({ session_id, title: session_id }))
  await daemon.next({ path: '/v1/note-taker/audio/active', json: { sessions }, times: 0 })
}

const OTHER = '2026-10-02/09-00-00_other'

test('the recording that is followed stays so, whatever else the service lists and in which order', async () => {
  const earlier = await record()
  await ombrel.stopRecording(earlier)
  const id = await record()
  for (const listed of [
    [earlier, id],
    [OTHER, id],
    [id, OTHER],
  ]) {
    await lists(...listed)
    await later(1500)
    expect(ombrel.latest().session?.id).toBe(id)
  }
  // It is left out for a moment, and then listed beside the one that took its place.
  await lists(OTHER)
  await later(1500)
  expect(ombrel.latest().session?.id).toBe(OTHER)
  await lists(OTHER, id)
  await later(1500)
  await vi.advanceTimersByTimeAsync(20_000)
  expect(recordOf(id).status).toBe('recording')
  expect(ombrel.notices()).toEqual([])
})

test('a recording that the service lists late, or not for a while, goes on', async () => {
  await lists()
  const id = await record('Untitled meeting')
  for (let looks = 0; looks < 4; looks++) {
    await later(40_000)
    expect(ombrel.latest().session?.id).toBe(id)
  }
  await lists(id)
  await later(1500)
  await lists()
  await later(1500)
  expect(ombrel.latest()).toEqual({ recording: false })
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(15_000)
    expect(recordOf(id).ended_reason).toBe('daemon_lost')
  })
  await lists(id)
  await later(1500)
  await vi.waitFor(() => expect(recordOf(id).status).toBe('recording'))
  expect(ombrel.latest().session?.id).toBe(id)
})

test('a start that the service never lists ends with a word to the user', async () => {
  await lists()
  const id = await record()
  await later(3 * 60_000)
  expect(ombrel.latest()).toEqual({ recording: false })
  // A list that is read before the end is judged leaves it alone.
  vi.advanceTimersByTime(10_000)
  expect(await ombrel.listMeetings()).toMatchObject([{ id, status: 'recording' }])
  await vi.waitFor(() => {
    vi.advanceTimersByTime(15_000)
    expect(ombrel.notices().at(-1)).toContain('stopped on its own')
  })
  expect(recordOf(id)).toMatchObject({ status: 'closed', ended_reason: 'daemon_lost' })
})

test.each([
  { misses: 1, notice: 'stopped on its own' },
  { misses: 4, notice: WENT_AWAY },
])(
  'a service that comes back without the session has its record closed: after $misses polls',
  async (back) => {
    const id = await record()
    process.kill(daemon.pid, 'SIGKILL')
    for (let miss = 0; miss < back.misses; miss++) await later(1500)
    daemon = await startDaemon({ conversation: 'none', gatewayUrl: gateway.url })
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
])('an end nobody here asked for is explained: $reason', async (end) => {
  const id = await record()
  if (end.hasSpeech) await daemon.say('Hello?')
  await later(1500)
  if (end.byOurAssistant) await ombrel.markAppAssistantEnd('latest')
  await daemon.endMeeting(end.reason)
  await later(1500)
  await vi.waitFor(() => expect(pending()).toEqual([id]))
  expect(ombrel.notices()).toEqual(end.notice ? [expect.stringContaining(end.notice)] : [])
  // The end after a silence has a card of its own, which offers to go on.
  const isSilent = end.reason.startsWith('auto_silence')
  expect(ombrel.getBannerPayload().kind).toBe(isSilent ? 'ended' : 'meeting')
  expect(ombrel.systemNotices()).toHaveLength(end.notice && !isSilent ? 1 : 0)
  expect(healthOf(id).endedUnexpectedly).toBe(end.code ? true : undefined)
  if (!end.code) return
  await vi.waitFor(async () => {
    vi.advanceTimersByTime(1500)
    const [report] = await gateway.asked('/v1/errors/report')
    expect(JSON.parse(report!.body)).toMatchObject({ kind: 'recording', code: end.code })
  })
})

test('a meeting without sound and captions that stand still are told once and kept in its health', async () => {
  const id = await record()
  await later(26_000)
  expect(ombrel.latest().session?.health?.noAudio).toBe(true)
  expect(ombrel.notices()).toEqual([])
  await later(50_000)
  await later(1500)
  expect(ombrel.notices()).toEqual([expect.stringContaining('No audio is coming through yet')])
  expect(healthOf(id)).toEqual({ systemAudioOk: true, noAudio: true })

  for (const sentence of ['One.', 'Two.']) {
    await daemon.say(sentence)
    await later(1500)
    expect(ombrel.latest().session?.health).toMatchObject({ noAudio: false, stalled: false })
    await later(91_000)
    await later(1500)
    expect(ombrel.latest().session?.health?.stalled).toBe(true)
  }
  expect(healthOf(id)).toEqual({ systemAudioOk: true, noAudio: false, stalls: 2 })
  expect(ombrel.notices()).toHaveLength(2)
})

async function titlesAsked(): Promise<number> {
  const calls = await gateway.asked('/v1/deepseek')
  return calls.filter(({ body }) => body.includes('Name this meeting.')).length
}

test('a meeting that nobody named gets a title from what was said, unless somebody names it meanwhile', async () => {
  const id = await record('Zoom meeting')
  await daemon.say('We agreed on the price for the pilot at Harborline. '.repeat(8))
  await gateway.say('“”', 'Name this meeting.')
  await later(610_000)
  await vi.waitFor(async () => expect(await titlesAsked()).toBe(1))
  expect(recordOf(id).title).toBe('Zoom meeting')

  await gateway.say(' "Harborline pilot price" ', 'Name this meeting.')
  await daemon.say('And that is it.')
  await vi.waitFor(async () => {
    await later(1500)
    expect(recordOf(id).title).toBe('Harborline pilot price')
  })
  await ombrel.stopRecording(id)

  const named = await record('Meeting')
  const choices = [{ message: { content: 'Customer letters' } }]
  await gateway.next({ path: '/v1/deepseek', having: 'Name this', json: { choices }, delayMs: 200 })
  await daemon.say('Now to the second point of today: who writes to the customers? '.repeat(8))
  await later(610_000)
  await ombrel.setMeetingTitle(named, 'Letters')
  await vi.waitFor(async () => expect(await titlesAsked()).toBe(3))
  await realTime(300)
  expect(recordOf(named).title).toBe('Letters')
})

test('one look at a time, and at once when a sentence is final', async () => {
  ombrel.startLivePoll()
  await ombrel.startRecording({ title: 'Pilot' })
  await vi.waitFor(() => expect(ombrel.latest().recording).toBe(true))
  const looks = async () => (await daemon.asked('/v1/note-taker/audio/active')).length
  await vi.waitFor(async () => expect(await daemon.asked('/v1/note-taker/2')).toHaveLength(1))
  await daemon.say('Good morning.')
  // The application's clock stands still meanwhile, so this is no regular look.
  while (ombrel.updates().at(-1)!.segments.length === 0) await realTime(10)

  await daemon.next({ path: '/v1/note-taker/audio/active', held: true })
  const before = await looks()
  vi.advanceTimersByTime(1500)
  while ((await looks()) === before) await realTime(10)
  vi.advanceTimersByTime(4500)
  await realTime(50)
  expect(await looks()).toBe(before + 1)
})
