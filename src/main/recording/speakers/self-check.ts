// Notices when the names of speakers stop being found because a meeting application has changed its labels. When the
// other people talk for minutes and nobody is ever marked, what the windows hold is saved for support, once for each
// meeting.

import { perRecording, type Recording } from '../recorder.ts'
import { latestSpeakers, meetingApps } from './meeting-apps.ts'
import { writeSpeakerDump } from './speaker-dump.ts'
import { isMonitorRunning, requestDump } from './speaker-monitor.ts'
import { looksLikeMeeting } from './speaker-verdict.ts'

const WINDOW_MS = 3 * 60_000
const MIN_UTTERANCES = 6

const checkOf = perRecording(() => ({
  isDone: false,
  /** When the other people on the call finished their latest sentences. */
  spokenAt: [] as number[],
}))

/** Called when somebody else than the user has finished a sentence. */
export function countRemoteSpeech(recording: Recording): void {
  const check = checkOf(recording)
  const since = Date.now() - WINDOW_MS
  const spokenAt = [...check.spokenAt.filter((at) => at >= since), Date.now()]
  check.spokenAt = spokenAt
  if (check.isDone || !isMonitorRunning() || spokenAt.length < MIN_UTTERANCES) return
  const { marks, windows } = meetingApps()
  if (!looksLikeMeeting(windows) || marks.some(({ at, names }) => at >= since && names.length > 0)) return
  check.isDone = true
  keepDump(spokenAt.length).catch((error) =>
    console.warn('[activeSpeaker] self-check: no dump could be saved:', error),
  )
}

async function keepDump(utterances: number): Promise<void> {
  const dump = (await requestDump()) ?? []
  const verdict = `self-check: ${utterances} remote finals in 3 min, meeting window on screen, no speaking marker resolved — labels may have changed`
  const path = writeSpeakerDump(dump, verdict, latestSpeakers())
  console.warn(
    `[activeSpeaker] self-check: speech is flowing but no speaking marker resolved for 3 min — dump saved to ${path}`,
  )
}
