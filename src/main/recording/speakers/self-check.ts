// The labels of other companies' applications change. When the far side talks on and on and nobody is ever marked, what
// their windows hold is kept for support, once a meeting.

import { lastNames, shown } from './shown-speakers.ts'
import { writeSpeakerDump } from './speaker-dump.ts'
import { isMonitorRunning, requestDump } from './speaker-monitor.ts'
import { looksLikeMeeting } from './speaker-verdict.ts'

const WINDOW_MS = 3 * 60_000
const MIN_UTTERANCES = 6

let meeting: string | null = null
let isDone = false
/** When the far side finished its latest sentences. */
let spokenAt: number[] = []

/** Somebody on the far side of the running meeting has finished a sentence. */
export function countRemoteSpeech(id: string): void {
  if (meeting !== id) [meeting, isDone, spokenAt] = [id, false, []]
  const since = Date.now() - WINDOW_MS
  spokenAt = [...spokenAt.filter((at) => at >= since), Date.now()]
  if (isDone || !isMonitorRunning() || spokenAt.length < MIN_UTTERANCES) return
  const { marks, windows } = shown()
  if (!looksLikeMeeting(windows) || marks.some(({ at, names }) => at >= since && names.length > 0)) return
  isDone = true
  keepDump(spokenAt.length).catch((error) =>
    console.warn('[activeSpeaker] self-check: no dump could be saved:', error),
  )
}

async function keepDump(utterances: number): Promise<void> {
  const dump = (await requestDump()) ?? []
  const verdict = `self-check: ${utterances} remote finals in 3 min, meeting window on screen, no speaking marker resolved — labels may have changed`
  const path = writeSpeakerDump(dump, verdict, lastNames())
  console.warn(
    `[activeSpeaker] self-check: speech is flowing but no speaking marker resolved for 3 min — dump saved to ${path}`,
  )
}
