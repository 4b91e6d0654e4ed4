// Ends a meeting in which nobody speaks any more: after five quiet minutes a countdown runs, which anybody can cancel.

import { hasLiveWindow } from '../windows/live-window.ts'
import { pushToAll } from '../windows/push.ts'
import { forgetSignature } from './broadcast.ts'
import { currentHealthWatch, noticeRecording } from './health-watch.ts'
import { AUTO_ENDED } from './notices.ts'
import { stopRecording } from './start-stop.ts'

const MEETING_SILENCE_MS = 300_000
const WRAP_COUNTDOWN_MS = 180_000
const AUTO_END_REPEAT_MS = 5000
/** Looks further apart mean that the machine slept or that its clock was set. */
const LONGEST_GAP_MS = 60_000

interface SilenceWatch {
  sessionId: string
  /** What was heard last: any change of it is speech. */
  heard: string
  lastSpeechAt: number
  lookedAt: number
  wrapAt: number | null
  /** When the meeting was last asked to end. */
  endAskedAt: number | null
}

let watch: SilenceWatch | null = null

/** Looks at the running session at every poll; answers when it will end by itself. */
export function watchSilence(sessionId: string | undefined, heard: string): number | undefined {
  if (!sessionId) {
    watch = null
    return undefined
  }
  const now = Date.now()
  if (watch?.sessionId !== sessionId || watch.heard !== heard) {
    watch = { sessionId, heard, lastSpeechAt: now, lookedAt: now, wrapAt: null, endAskedAt: null }
    return undefined
  }
  // Nobody could see the countdown run: it begins again.
  if (Math.abs(now - watch.lookedAt) > LONGEST_GAP_MS) {
    watch = { ...watch, lastSpeechAt: Math.min(watch.lastSpeechAt, now), wrapAt: null, endAskedAt: null }
  }
  watch.lookedAt = now
  if (watch.wrapAt === null && now - watch.lastSpeechAt >= MEETING_SILENCE_MS) {
    watch.wrapAt = now + WRAP_COUNTDOWN_MS
  }
  if (watch.wrapAt === null) return undefined
  if (now >= watch.wrapAt) wrapUp(watch)
  return watch.wrapAt
}

/** "Keep recording": counts as speech. */
export function snoozeSilenceWrapUp(): void {
  if (!watch) return
  watch = { ...watch, lastSpeechAt: Date.now(), wrapAt: null, endAskedAt: null }
  forgetSignature()
}

/** The live window saves its notes and ends the meeting. It is asked again when that failed; without one it ends here. */
function wrapUp(silence: SilenceWatch): void {
  const { endAskedAt: askedBefore } = silence
  if (askedBefore !== null && Date.now() - askedBefore <= AUTO_END_REPEAT_MS) return
  silence.endAskedAt = Date.now()
  if (askedBefore === null || hasLiveWindow()) pushToAll('recording:autoEnd', { id: silence.sessionId })
  else void endQuietly(silence.sessionId)
}

let isEnding = false

/** Only a recording that has really ended is reported as wrapped up; a failed stop is tried again by a later poll. */
async function endQuietly(sessionId: string): Promise<void> {
  if (isEnding) return
  isEnding = true
  const health = currentHealthWatch()
  try {
    await stopRecording(sessionId)
    if (health) noticeRecording(health, 'auto-ended', { text: AUTO_ENDED, meetingId: sessionId })
  } catch (error) {
    console.warn('[recording] the silence wrap-up could not stop the recording:', error)
  } finally {
    isEnding = false
  }
}
