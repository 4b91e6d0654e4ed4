// Uses the stand-in of the helper program, which reports whatever the test tells it.

import { readFileSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { helperPrints, STAND_IN_RESOURCES } from '../../../../stand-ins/testing.ts'
import { createDesk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { writeProgram } from '../../../testing/mac.ts'
import { readData } from '../../../testing/stored-meeting.ts'
import { recorder } from '../recorder.ts'
import { meetingApps } from './meeting-apps.ts'
import { countRemoteSpeech } from './self-check.ts'
import { runSpeakerDiagnostic } from './speaker-diagnosis.ts'
import { isMonitorRunning, requestDump } from './speaker-monitor.ts'
import { trackSpeakers } from './track-speakers.ts'

useFreshHome()

const useHelper = () => useDesktop(createDesk({ resourcesFolder: STAND_IN_RESOURCES }))

afterEach(() => recorder.leave())

/**
 * The monitor reads one JSON report from each line, so every event is printed as one.
 */
const show = (event: object) => helperPrints('OmbrelActiveSpeakerMonitor', JSON.stringify(event))
const apps = { 'us.zoom.xos': { windows: 1, nodes: 200, titles: ['Zoom Meeting'] } }

test('a diagnosis tells the user what the meeting application shows, and its file for support leaves out the chat', async () => {
  // Without a program to start, the diagnosis fails at once. The next case starts one that exits
  // immediately: the dump request then gets no answer and nothing was reported, which leads to the
  // same message after both delays.
  useDesktop(createDesk({ resourcesFolder: '/nowhere' }))
  await expect(runSpeakerDiagnostic()).rejects.toThrow('The speaker helper could not be started on this Mac.')

  useDesktop(createDesk({ resourcesFolder: homedir() }))
  writeProgram(join(homedir(), 'OmbrelActiveSpeakerMonitor'), 'exit 1')
  await expect(runSpeakerDiagnostic()).rejects.toThrow('The speaker helper could not be started on this Mac.')

  useHelper()
  expect((await runSpeakerDiagnostic()).verdict).toMatch(/^No meeting app is running right now/)
  // No recording is tracked here, so the diagnosis stops the helper that it started.
  expect(isMonitorRunning()).toBe(false)

  // No helper runs at this moment. The reports count only once the next diagnosis has forgotten
  // the old state and started one.
  show({ event: 'apps', running: ['us.zoom.xos'] })
  show({ event: 'windows', apps })
  show({ event: 'participants', names: ['Tomas Berg', 'Priya Nair'] })
  show({ event: 'speakers', names: ['Tomas Berg'] })
  const found = await runSpeakerDiagnostic()
  expect(found).toMatchObject({
    verdict: 'Working — currently speaking: Tomas Berg.',
    running: ['us.zoom.xos'],
    windows: { 'us.zoom.xos': { windows: 1, titles: ['Zoom Meeting'] } },
    markerLines: [expect.stringContaining('Tomas Berg')],
  })
  const dump = readFileSync(found.path, 'utf8')
  expect(dump).toContain('[AXButton] Priya Nair, computer audio unmuted')
  // One mark was found, so the dump is redacted with the strict limit of 40 characters for
  // ordinary labels.
  expect(dump).toMatch(/# marker-like lines: 1 \/ 5\n/)
  expect(dump).not.toMatch(/Type a message|two minutes late/)
  // The mask drops the file type bits and leaves the permissions: only the owner may read and
  // write.
  expect(statSync(found.path).mode & 0o777).toBe(0o600)

  // Who spoke during the last diagnosis doesn't count in this one.
  show({ event: 'speakers', names: [] })
  expect((await runSpeakerDiagnostic()).verdict).toMatch(/ with 2 participant rows, and nobody is marked/)
})

test('when others talk for long and nobody is ever marked, a file for support is written once', async () => {
  useHelper()
  // The closure uses a recording that is declared further down, so it must not be called before
  // that.
  const speak = (times: number) => {
    for (let time = 0; time < times; time++) countRemoteSpeech(recording)
  }
  const session = { id: 'pilot', title: 'Sync', language: 'en' }
  const recording = recorder.follow(session)
  trackSpeakers(recording, session)
  // Sentences heard while no helper runs never lead to a dump.
  await vi.waitFor(() => expect(isMonitorRunning()).toBe(true))
  // Six sentences are enough, but no window has been reported yet, so nothing is written and the
  // check stays open. They still count, which makes the next one the seventh.
  speak(6)
  show({ event: 'windows', apps })
  // The path is an array because the key itself contains dots.
  await vi.waitFor(() => expect(meetingApps().windows).toHaveProperty(['us.zoom.xos']))
  const written = () => readData('logs/speaker-dump.txt')
  expect(written).toThrow()
  speak(1)
  await vi.waitFor(() => expect(written()).toContain('# verdict: self-check: 7 remote finals in 3 min'))
  const first = written()
  speak(6)
  // A second dump would have been requested before this one, so its answer is in by now, and the
  // next turn of the event loop leaves time to write it. The file would then differ, with a new
  // time and 13 sentences instead of 7.
  await requestDump()
  await new Promise(setImmediate)
  expect(written()).toBe(first)
})
