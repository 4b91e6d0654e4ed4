import type { MeetingHealth } from '../../../src/shared/contract/meetings.ts'
import { timeOfDay } from '../../../src/shared/dates/day-labels.ts'

/** Returns what the user should know about problems during the recording. */
export function healthLines(health: MeetingHealth): string[] {
  const { noAudio, micOnly, noMic, stalls, endedUnexpectedly, autoEnded } = health
  return [
    noAudio && 'No audio was transcribed — check the meeting volume and permissions next time.',
    !noAudio && micOnly && "Recorded mic-only — the other side of the call wasn't captured.",
    !noAudio && noMic && 'Recorded without your microphone — only the other side was captured.',
    stalls === 1 && 'Transcription paused once mid-meeting — a few captions may be missing.',
    stalls > 1 && `Transcription paused ${stalls} times mid-meeting — some captions may be missing.`,
    endedUnexpectedly &&
      `The recording stopped on its own${atTime(health.endedAt)} — the transcription link was lost. Everything up to then is here.`,
    !endedUnexpectedly && autoEnded && 'Wrapped up automatically after a few quiet minutes.',
  ].filter((line) => line !== false)
}

function atTime(iso?: string): string {
  const date = new Date(iso ?? Number.NaN)
  if (Number.isNaN(date.getTime())) return ''
  return ` at ${timeOfDay(date)}`
}
