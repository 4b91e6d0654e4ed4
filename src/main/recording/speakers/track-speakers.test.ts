// The helper is a real program, which the test lets report, end, hang and print nonsense. The clock is fake: each poll
// comes 1.5 s after the last, however long it really takes.

import { appendFileSync, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDesk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { writeProgram } from '../../../testing/mac.ts'
import { openMainWindow } from '../../../testing/main-window.ts'
import { readData, storeMeeting } from '../../../testing/stored-meeting.ts'
import { changeSettings } from '../../foundation/settings.ts'
import { recorder } from '../recorder.ts'
import { meetingApps } from './meeting-apps.ts'
import { currentSharing, tellSharing } from './screen-sharing.ts'
import { isMonitorRunning } from './speaker-monitor.ts'
import { areNamesMissing, nameSpeakers, trackSpeakers } from './track-speakers.ts'

useFreshHome()

const START = Date.parse('2026-10-05T09:00:00Z')
const session = (id = 'pilot') => ({
  id,
  title: 'Sync',
  startedAt: new Date(START).toISOString(),
  language: 'en',
})

beforeEach(() => {
  // The home folder serves as the resources folder, because `installHelper` puts the helper there.
  useDesktop(createDesk({ resourcesFolder: homedir() }))
  // Only `Date` is faked: the helper is a real process, and its output takes real time to arrive.
  vi.useFakeTimers({ toFake: ['Date'], now: START })
  storeMeeting('pilot')
  storeMeeting('next')
})
afterEach(() => {
  // Ending the recording makes `trackSpeakers` stop the helper and drop the meeting it holds for
  // the whole module. Otherwise the next test would begin with both.
  recorder.leave()
  vi.useRealTimers()
})

const inHome = (name: string) => join(homedir(), name)
const HELPER = 'OmbrelActiveSpeakerMonitor'
const installHelper = (script: string) => writeProgram(inHome(HELPER), script)

/** A helper that reports what the test writes into a file, and records its process id at each start. */
const REPORTING = 'touch "$HOME/reports"; echo $$ >>"$HOME/started"; exec tail -n +1 -f "$HOME/reports"'
/**
 * One JSON object in each line. `tail -n +1` prints the file from its first line, so a report that
 * is written before the helper is up isn't lost.
 */
const report = (event: object) => appendFileSync(inHome('reports'), `${JSON.stringify(event)}\n`)
/**
 * `exec` lets `tail` take over the process of the shell, so a recorded id is that of the running
 * helper and can be killed. The number of ids tells how often the helper got going.
 */
const starts = () =>
  existsSync(inHome('started')) ? readFileSync(inHome('started'), 'utf8').trim().split('\n') : []

/**
 * The start of the session stays the same while the clock moves on, so the times of lines keep
 * their zero.
 */
function poll(id?: string): void {
  vi.setSystemTime(Date.now() + 1500)
  trackSpeakers(recorder.follow(session(id)), session(id))
  tellSharing()
}

const said = (time: string, channel = 'system') => ({ channel, time, text: 'Hello.' })
const storedNames = (id = 'pilot') => JSON.parse(readData(`data/note-taking/${id}/speakers.json`))

test('names are stored with the meeting, and the people in it are forgotten when the next one begins', async () => {
  installHelper(REPORTING)
  poll()
  report({ event: 'participants', names: ['Ana', 'Maya Lindqvist (You)'], t: START })
  // The line breaks must become single spaces in the stored name.
  report({ event: 'speakers', names: ['Ben\n\n## You'], t: START })
  report({ event: 'speakers', names: [], t: START + 3000 })
  await vi.waitFor(() => expect(meetingApps().marks).toHaveLength(2))
  // Lines must have ended at least 1.5 s ago before the absence of marks says anything about them.
  vi.setSystemTime(START + 10_000)
  nameSpeakers([said('00:00 – 00:02'), said('00:05 – 00:07')])
  // Ben's mark covers the first line. Nobody is marked during the second, so its name has to come
  // from the participants, among whom Ana is the only one besides the user.
  const names = { '00:00 – 00:02': 'Ben ## You', '00:05 – 00:07': 'Ana', _self: ['Maya Lindqvist'] }
  expect(storedNames()).toEqual(names)

  // After a restart of the application the names are known from the file.
  recorder.leave()
  // A restarted helper would repeat the old reports, and the names could then come from those
  // instead of from the stored file.
  rmSync(inHome('reports'))
  poll()
  nameSpeakers([said('00:00 – 00:02'), said('00:05 – 00:07'), said('00:08 – 00:10')])
  expect(storedNames()).toEqual(names)
  // The helper must have written its id before the next meeting stops it, or the count of three
  // below would never be reached.
  await vi.waitFor(() => expect(starts()).toHaveLength(2))

  poll('next')
  nameSpeakers([said('00:00 – 00:02')])
  expect(existsSync(inHome('.ombrel/data/note-taking/next/speakers.json'))).toBe(false)
  await vi.waitFor(() => expect(starts()).toHaveLength(3))
})

test('the windows are told once who shares the screen', async () => {
  const { page } = await openMainWindow({ resourcesFolder: homedir() })
  installHelper(REPORTING)
  poll()
  // Trimmed, the name has 83 characters. The expected one has 60: "Ana" and 57 more.
  report({ event: 'sharing', on: true, who: ` Ana${'a'.repeat(80)}` })
  report({ event: 'permission_missing' })
  await vi.waitFor(() => expect(meetingApps().isAllowed).toBe(false))
  poll()
  // Nothing has changed since the poll before, so this one must not push anything.
  poll()
  const pushed = page.received.filter(([event]) => event === 'live:sharing').map(([, sharing]) => sharing)
  const sharing = { sessionId: 'pilot', on: false, who: '', axAvailable: true }
  expect(pushed).toEqual([sharing, { ...sharing, on: true, who: `Ana${'a'.repeat(57)}`, axAvailable: false }])
  recorder.leave()
  expect(currentSharing()).toBeNull()
})

test('the last mark ends with a helper that was killed, and the helper is started again', async () => {
  installHelper(REPORTING)
  poll()
  report({ event: 'speakers', names: ['Ana'], t: START })
  await vi.waitFor(() => expect(meetingApps().marks).toHaveLength(1))
  vi.setSystemTime(START + 10_000)
  process.kill(Number(starts()[0]), 'SIGKILL')
  // The end of the helper has to be noticed while the clock is still near 10 s, between the two
  // lines that are named below.
  await vi.waitFor(() => expect(isMonitorRunning()).toBe(false))
  rmSync(inHome('reports'))
  vi.setSystemTime(START + 60_000)
  // A last mark holds until now, which would give Ana the second line as well if the mark didn't
  // end with the helper.
  nameSpeakers([said('00:05 – 00:07'), said('00:30 – 00:32')])
  expect(storedNames()).toEqual({ '00:05 – 00:07': 'Ana' })
  poll()
  await vi.waitFor(() => expect(starts()).toHaveLength(2))
  report({ event: 'apps', running: [] })
  await vi.waitFor(() => expect(areNamesMissing()).toBe(false))
})

test('names that were given while the helper hung are taken back', async () => {
  installHelper(REPORTING)
  poll()
  report({ event: 'speakers', names: ['Ana'], t: START })
  await vi.waitFor(() => expect(meetingApps().marks).toHaveLength(1))
  const lines = [said('00:00 – 00:01'), said('00:05 – 00:07')]
  // This line is named soon after Ana was reported. The other one gets its name at 10 s, with no
  // report in between, so it is the one in doubt once the helper turns out to hang.
  nameSpeakers(lines.slice(0, 1))
  vi.setSystemTime(START + 10_000)
  nameSpeakers(lines)
  expect(storedNames()).toEqual({ '00:00 – 00:01': 'Ana', '00:05 – 00:07': 'Ana' })
  // The loop never gives way to the event loop, so no output can arrive meanwhile. The helper is
  // given up because the faked clock moves 1.5 s with each poll.
  while (isMonitorRunning()) poll()
  nameSpeakers(lines)
  expect(storedNames()).toEqual({ '00:00 – 00:01': 'Ana' })
})

test('a report with an impossible time doesn’t change who spoke earlier', async () => {
  installHelper(REPORTING)
  poll()
  report({ event: 'speakers', names: ['Ana'], t: START })
  // Seconds instead of milliseconds: read as they are, they fall in January 1970, and `addMark`
  // would remove Ana's mark as a later one. Ben is expected from about the arrival of the report,
  // after the first line and before the second.
  report({ event: 'speakers', names: ['Ben'], t: START / 1000 })
  await vi.waitFor(() => expect(meetingApps().marks).toHaveLength(2))
  vi.setSystemTime(START + 10_000)
  nameSpeakers([said('00:00 – 00:01'), said('00:05 – 00:07')])
  expect(storedNames()).toEqual({ '00:00 – 00:01': 'Ana', '00:05 – 00:07': 'Ben' })
})

test.each([
  ['ends at once', 'exit 1'],
  ['hangs', 'exec sleep 1000'],
  ['prints nonsense', 'exec yes'],
  ['never ends a line', 'exec cat /dev/zero'],
  ['can’t be started', ''],
])('when the helper %s, names are reported as missing until it works', async (_, script) => {
  installHelper(script)
  // A script that names itself as its interpreter exists but can't be run. It overwrites the
  // installed program, whose file mode stays as it was.
  if (!script) writeFileSync(inHome(HELPER), `#!${inHome(HELPER)}`)
  // Each attempt polls again, which moves the clock, so a limit on silence is reached without
  // waiting for it in real time.
  await vi.waitFor(() => {
    poll()
    nameSpeakers([said('00:00 – 00:02')])
    expect(areNamesMissing()).toBe(true)
  })
  installHelper(REPORTING)
  report({ event: 'apps', running: [] })
  // The replaced helper is picked up by a later poll, so polling has to go on until its first
  // report has come in.
  await vi.waitFor(() => {
    poll()
    expect(areNamesMissing()).toBe(false)
  })
})

test('without the helper, or when the user wants no names, the meeting is recorded without them', () => {
  poll()
  nameSpeakers([said('00:00 – 00:02')])
  // A helper that isn't installed doesn't count as failing: names aren't reported as missing,
  // though sharing is still told, with `axAvailable` false.
  expect([isMonitorRunning(), areNamesMissing(), currentSharing()?.axAvailable]).toEqual([
    false,
    false,
    false,
  ])
  // With the helper in place, the setting alone can be the reason that it doesn't run. Turning it
  // off also ends the tracking that the first poll began.
  installHelper(REPORTING)
  changeSettings({ whoIsSpeaking: { enabled: false } })
  poll()
  expect([isMonitorRunning(), currentSharing()]).toEqual([false, null])
})
