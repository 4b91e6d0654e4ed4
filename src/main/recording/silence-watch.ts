// Ends a recording in which nobody speaks any more: after five quiet minutes a countdown of three minutes begins, which
// speech or the user can cancel.

import type { ActiveSession } from '../../shared/contract/recording.ts'
import { hasLiveWindow } from '../windows/live-window.ts'
import { pushToAll } from '../windows/push.ts'
import { forceNextBroadcast } from './broadcast.ts'
import { recorder } from './recorder.ts'
import { dropCountdown, showCountdown, tellSilentEnd } from './silence-cards.ts'
import { stopRecording } from './start-stop.ts'

const MEETING_SILENCE_MS = 300_000
const WRAP_COUNTDOWN_MS = 180_000
const AUTO_END_REPEAT_MS = 5000
/** A longer time between two polls means that the machine slept or that its clock was changed. */
const LONGEST_GAP_MS = 60_000

interface SilenceWatch {
  sessionId: string
  title: string
  /** Stands for the latest words of the transcript. When it changes, somebody has spoken. */
  heard: string
  lastSpeechAt: number
  lookedAt: number
  wrapAt: number | null
  /** When the recording was last asked to end. */
  endAskedAt: number | null
}

let watch: SilenceWatch | null = null

/**
 * Checks for silence. Returns when the recording will end by itself, if a countdown is running. Every poll calls this.
 */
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
  // Nobody could see the countdown while the machine slept, so a new one begins.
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

/** Tells the user that the recording has ended because of the silence, when this watch had asked for that end. */
function tellIfEndedForSilence({ sessionId, title, endAskedAt }: SilenceWatch): void {
  if (endAskedAt !== null && recorder.isStopRequested(sessionId)) tellSilentEnd(sessionId, title)
}

/** The user has pressed "Keep recording", which counts as speech. */
export function snoozeSilenceWrapUp(): void {
  dropCountdown()
  if (!watch) return
  watch = { ...watch, lastSpeechAt: Date.now(), wrapAt: null, endAskedAt: null }
  forceNextBroadcast()
}

/**
 * Asks the live window to save its notes and end the recording, and asks again when that has failed. When there is no
 * live window, the recording ends from here.
 */
function wrapUp(silence: SilenceWatch): void {
  const { endAskedAt: askedBefore } = silence
  if (askedBefore !== null && Date.now() - askedBefore <= AUTO_END_REPEAT_MS) return
  silence.endAskedAt = Date.now()
  if (askedBefore === null || hasLiveWindow()) pushToAll('recording:autoEnd', { id: silence.sessionId })
  else void endQuietly(silence.sessionId)
}

let isEnding = false

/** Ends the recording. When that fails, a later poll tries again. */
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
