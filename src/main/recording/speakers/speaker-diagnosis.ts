// Finds out why the names of speakers don't show, when the user asks for that in the settings. The diagnosis is most
// useful during a call.

import type { SpeakerDiagnosis } from '../../../shared/contract/speakers.ts'
import { delay } from '../../foundation/delay.ts'
import { ErrorForUser } from '../../foundation/error-for-user.ts'
import { resolveUiLanguage } from '../../foundation/settings.ts'
import { forgetAllowed, forgetMeetingApps, latestSpeakers, meetingApps } from './meeting-apps.ts'
import { writeSpeakerDump } from './speaker-dump.ts'
import { isMonitorRunning, requestDump, startMonitor, stopMonitor } from './speaker-monitor.ts'
import { speakerMarks, verdictOf, withoutPrivateTitles } from './speaker-verdict.ts'
import { trackedRecording } from './track-speakers.ts'

/** The helper program needs a moment to look at the windows, and then to report what changes. */
const LOOK_MS = 1500
const SETTLE_MS = 1200
const LAST_HEARD_MS = 15 * 60_000
const MAX_MARKER_LINES = 200

const NOT_STARTED = {
  en: 'The speaker helper could not be started on this Mac.',
  zh: '说话人识别的辅助程序在这台 Mac 上没能启动。',
}

let underWay: Promise<SpeakerDiagnosis> | null = null

/** Returns the diagnosis that is already running, if there is one. */
export function runSpeakerDiagnostic(): Promise<SpeakerDiagnosis> {
  underWay ??= diagnose().finally(() => {
    underWay = null
  })
  return underWay
}

async function diagnose(): Promise<SpeakerDiagnosis> {
  // Who spoke at an earlier diagnosis says nothing about now.
  if (!trackedRecording()) forgetMeetingApps()
  if (!isMonitorRunning()) startMonitor()
  if (!isMonitorRunning()) throw new ErrorForUser(NOT_STARTED)
  forgetAllowed()
  await delay(LOOK_MS)
  const answer = await requestDump()
  await delay(SETTLE_MS)
  const { isAllowed, running, windows } = meetingApps()
  const names = latestSpeakers()
  if (!trackedRecording()) stopMonitor()
  // The helper program has ended or hangs. That it reported nothing says nothing about the meeting applications.
  if (!answer && isAllowed === null && running.length === 0) throw new ErrorForUser(NOT_STARTED)

  const dump = answer ?? []
  const findings = { isAllowed: isAllowed !== false, running, dump, names, lastHeard: lastHeard() }
  const verdict = verdictOf({ ...findings, windows }, resolveUiLanguage())
  // Support reads the log and the file, so private titles of windows are left out there.
  const verdictForOthers = verdictOf({ ...findings, windows: withoutPrivateTitles(windows) })
  const path = writeSpeakerDump(dump, verdictForOthers, names)
  console.log(`[activeSpeaker] diagnostic → ${path}: ${verdictForOthers}`)
  const markerLines = speakerMarks(dump).slice(0, MAX_MARKER_LINES)
  return { path, running, windows, lines: dump.length, markerLines, names, verdict }
}

function lastHeard(): { names: string[]; minutesAgo: number } | null {
  const last = meetingApps().marks.findLast(({ names }) => names.length > 0)
  const ms = last ? Date.now() - last.at : Number.POSITIVE_INFINITY
  if (!last || ms > LAST_HEARD_MS) return null
  return { names: [...new Set(last.names)], minutesAgo: Math.max(1, Math.round(ms / 60_000)) }
}
