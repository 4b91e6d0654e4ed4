// Ends a meeting in which nobody speaks any more: after five quiet minutes a countdown runs, which anybody can cancel.

import type { ActiveSession } from '../../shared/contract/recording.ts'
import { hasLiveWindow } from '../windows/live-window.ts'
import { pushToAll } from '../windows/push.ts'
import { forgetSignature } from './broadcast.ts'
import { recorder } from './recorder.ts'
import { dropCountdown, showCountdown, tellSilentEnd } from './silence-cards.ts'
import { stopRecording } from './start-stop.ts'

const MEETING_SILENCE_MS = 300_000
const WRAP_COUNTDOWN_MS = 180_000
const AUTO_END_REPEAT_MS = 5000
/** Looks further apart mean that the machine slept or that its clock was set. */
const LONGEST_GAP_MS = 60_000

interface SilenceWatch {
  sessionId: string
  title: string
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
export function watchSilence(session: ActiveSession | undefined, heard: string): number | undefined {
  const wrapAt = wrapTime(session, heard)
  if (session && wrapAt !== undefined) showCountdown(session.title, wrapAt)
  else dropCountdown()
  return wrapAt
}

function wrapTime(session: ActiveSession | undefined, heard: string): number | undefined {
  if (watch && watch.sessionId !== session?.id) tellIfEndedForSilence(watch)
  if (!session) {
    watch = null
    return undefined
  }
  const { id: sessionId, title } = session
  const now = Date.now()
  if (watch?.sessionId !== sessionId || watch.heard !== heard) {
    watch = { sessionId, title, heard, lastSpeechAt: now, lookedAt: now, wrapAt: null, endAskedAt: null }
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

/** Whoever has ended the meeting for silence, the live window or this module, did so here. */
function tellIfEndedForSilence({ sessionId, title, endAskedAt }: SilenceWatch): void {
  if (endAskedAt !== null && recorder.isStopRequested(sessionId)) tellSilentEnd(sessionId, title)
}

/** "Keep recording": counts as speech. */
export function snoozeSilenceWrapUp(): void {
  dropCountdown()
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

/** A failed stop is tried again by a later poll. */
async function endQuietly(sessionId: string): Promise<void> {
  if (isEnding) return
  isEnding = true
  try {
    await stopRecording(sessionId)
  } catch (error) {
    console.warn('[recording] the silence wrap-up could not stop the recording:', error)
  } finally {
    isEnding = false
  }
}
