// Decides which banners the live window shows, about problems of the recording and about what the user should do.

import type {
  ActiveSession,
  RecordingHealthFlags,
  RecordingUpdate,
} from '../../src/shared/contract/recording.ts'
import { timeLeft } from '../../src/shared/dates/day-labels.ts'
import { SERVICE_STATES } from '../../src/shared/service-state.ts'

export interface Banner {
  /** There is at most one banner about each of these. */
  about: 'consent' | 'system-audio' | 'microphone' | 'speakers' | 'silence' | 'health'
  text: string
  /** A countdown after the text, which changes every second. */
  timeLeft?: string
  tone: 'neutral' | 'accent' | 'danger'
}

const NO_AUDIO_AFTER_MS = 25_000
const STALLED_AFTER_MS = 90_000

/** `heardAt` is when the transcript last changed. */
export function bannersOf(
  live: RecordingUpdate,
  consentHint: boolean,
  heardAt: number,
  now: number,
): Banner[] {
  const { session } = live.state
  if (!session) return []
  const banners: Banner[] = []
  const warn = (about: Banner['about'], text: string, tone: Banner['tone'] = 'accent') =>
    banners.push({ about, text, tone })

  if (consentHint)
    warn('consent', "Ombrel doesn't tell the others you're recording — say so if you haven't.", 'neutral')
  if (session.systemAudioOk === false) warn('system-audio', 'Recording mic-only — system audio unavailable')
  if (session.micOk === false) warn('microphone', microphoneText(session))
  if (session.namesMissing) warn('speakers', NO_NAMES, 'neutral')

  const { silenceWrapAt } = session
  if (silenceWrapAt !== undefined)
    banners.push({
      about: 'silence',
      text: 'No one has spoken for 5 minutes — wrapping up in',
      timeLeft: timeLeft(silenceWrapAt - now),
      tone: 'accent',
    })

  const health = session.health ?? earlyHealth(session, live.segments.length > 0, heardAt, now)
  if (health.daemonLost) warn('health', SERVICE_STATES.en.lost, 'danger')
  // The banner with the countdown already says that nobody speaks.
  else if (silenceWrapAt !== undefined) return banners
  else if (health.noAudio) warn('health', NO_AUDIO)
  else if (health.stalled) warn('health', STALLED)
  return banners
}

const NO_NAMES =
  "Speaker names are missing — the helper that reads them from the meeting window isn't working. Everything said is still recorded."
const NO_AUDIO =
  "No audio coming through yet — check the meeting volume, mic/system-audio permissions, and that you're online."
const STALLED = 'No new captions for a while — the room may be quiet, or transcription is reconnecting.'

function microphoneText({ micIssue }: ActiveSession): string {
  return micIssue === 'unavailable'
    ? "Couldn't open your microphone — another app may be using it (Bluetooth headset in call mode). Only the other side is being recorded; end and restart once it's free."
    : 'Microphone permission is off — only the other side of the call is being recorded'
}

/** Checks the recording here, because the core doesn't do so in its first seconds. */
function earlyHealth(
  { startedAt = '' }: ActiveSession,
  hasSegments: boolean,
  heardAt: number,
  now: number,
): RecordingHealthFlags {
  return {
    noAudio: !hasSegments && now - Date.parse(startedAt) > NO_AUDIO_AFTER_MS,
    stalled: hasSegments && now - heardAt > STALLED_AFTER_MS,
    daemonLost: false,
  }
}
