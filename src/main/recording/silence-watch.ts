// Ends a recording in which nobody speaks any more: after five quiet minutes a countdown of three minutes begins, which
// speech or the user can cancel.

import { hasLiveWindow } from '../windows/live-window.ts'
import { pushToAll } from '../windows/push.ts'
import { forceNextBroadcast } from './broadcast.ts'
import { perRecording, type Recording, recorder } from './recorder.ts'
import { dropCountdown, showCountdown, tellSilentEnd } from './silence-cards.ts'
import { stopRecording } from './start-stop.ts'

const MEETING_SILENCE_MS = 300_000
const WRAP_COUNTDOWN_MS = 180_000
const AUTO_END_REPEAT_MS = 5000
/** A longer time between two polls means that the machine slept or that its clock was changed. */
const LONGEST_GAP_MS = 60_000

interface Silence {
  /** Stands for the latest words of the transcript. When it changes, somebody has spoken. */
  heard: string
  lastSpeechAt: number
  lookedAt: number
  wrapAt: number | null
  /** When the recording was last asked to end. */
  endAskedAt: number | null
  /** The recording is being ended from here. */
  isEnding: boolean
}

const silenceOf = perRecording((recording): Silence => {
  const now = Date.now()
  const silence: Silence = {
    heard: '',
    lastSpeechAt: now,
    lookedAt: now,
    wrapAt: null,
    endAskedAt: null,
    isEnding: false,
  }
  recording.ended.on(() => {
    dropCountdown(recording)
    if (silence.endAskedAt !== null && recording.isStopRequested) tellSilentEnd(recording)
  })
  return silence
})

/**
 * Checks for silence. Returns when the recording will end by itself, if a countdown is running. Every poll calls this.
 */
export function watchSilence(recording: Recording, heard: string): number | undefined {
  const silence = silenceOf(recording)
  const now = Date.now()
  if (silence.heard !== heard) noteSpeech(silence)
  // Nobody could see the countdown while the machine slept, so a new one begins.
  else if (Math.abs(now - silence.lookedAt) > LONGEST_GAP_MS)
    noteSpeech(silence, Math.min(silence.lastSpeechAt, now))
  silence.heard = heard
  silence.lookedAt = now
  if (now - silence.lastSpeechAt >= MEETING_SILENCE_MS) silence.wrapAt ??= now + WRAP_COUNTDOWN_MS
  if (silence.wrapAt === null) {
    dropCountdown(recording)
    return undefined
  }
  if (now >= silence.wrapAt) wrapUp(recording, silence)
  showCountdown(recording, silence.wrapAt)
  return silence.wrapAt
}

/** Somebody has spoken, so there is no countdown any more. */
function noteSpeech(silence: Silence, at = Date.now()): void {
  Object.assign(silence, { lastSpeechAt: at, wrapAt: null, endAskedAt: null })
}

/** The user has pressed "Keep recording", which counts as speech. */
export function snoozeSilenceWrapUp(): void {
  const recording = recorder.current()
  if (!recording) return
  dropCountdown(recording)
  noteSpeech(silenceOf(recording))
  forceNextBroadcast()
}

/**
 * Asks the live window to save its notes and end the recording, and asks again when that has failed. When there is no
 * live window, the recording ends from here.
 */
function wrapUp({ id }: Recording, silence: Silence): void {
  const { endAskedAt: askedBefore } = silence
  if (askedBefore !== null && Date.now() - askedBefore <= AUTO_END_REPEAT_MS) return
  silence.endAskedAt = Date.now()
  if (askedBefore === null || hasLiveWindow()) pushToAll('recording:autoEnd', { id })
  else void endQuietly(id, silence)
}

/** Ends the recording. When that fails, a later poll tries again. */
async function endQuietly(id: string, silence: Silence): Promise<void> {
  if (silence.isEnding) return
  silence.isEnding = true
  try {
    await stopRecording(id)
  } catch (error) {
    console.warn('[recording] the silence wrap-up could not stop the recording:', error)
  } finally {
    silence.isEnding = false
  }
}
