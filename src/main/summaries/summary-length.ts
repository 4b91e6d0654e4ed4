// Decides how long a summary should be, and notices when a model has returned too little.

import { anchorSeconds } from '../../shared/meetings/moments.ts'

const LONG_MEETING_MINUTES = 90
/** From this length of the transcript on (in characters), a summary needs sections below its recap. */
const SECTIONS_MIN_TRANSCRIPT = 2000

/**
 * Returns the part of the prompt about the length of the summary. `minutes` is the length of the meeting, or null when
 * unknown.
 */
export function lengthBudget(minutes: number | null): string {
  const range =
    minutes !== null && minutes > LONG_MEETING_MINUTES
      ? ` — this meeting ran about ${Math.round(minutes)} minutes, so it may run to about 2,000 characters / 1,200 words when the substance warrants it`
      : ", whatever the meeting's length"
  return `\n\nLENGTH BUDGET (for the whole meeting, not per hour): when there was real discussion, the whole "summary" string, quick recap included, runs about 1,200–1,600 Chinese characters (English: 700–950 words)${range}. Never longer than about a third of the transcript (a few minutes of talk gets less), never padded, anchors not counted. The "## Key Discussion Points" section is never dropped to fit: merge minor topics and trim sub-bullets instead.`
}

/** Returns how long a meeting was, by the latest time in its transcript, or null when there are no times. */
export function transcriptMinutes(transcript: string): number | null {
  const ranges = transcript.matchAll(/_\([\d:\s]+[–-]\s*(\d+(?::\d+)?:\d{2})\s*\)_/g)
  const ends = [...ranges].map(([, end]) => anchorSeconds(end!))
  return ends.length > 0 ? ends.reduce((latest, end) => Math.max(latest, end)) / 60 : null
}

const TRANSCRIPT_LABEL = 'TRANSCRIPT:\n'

/** Whether a model has returned only the recap although the meeting was long enough for sections. */
export function missingSections(summary: string, userContent: string): boolean {
  // Only the transcript counts. Notes and screen text stand before it, and may be long even when little was said.
  const label = userContent.lastIndexOf(TRANSCRIPT_LABEL)
  const transcriptLength = userContent.length - (label < 0 ? 0 : label + TRANSCRIPT_LABEL.length)
  return transcriptLength >= SECTIONS_MIN_TRANSCRIPT && summary.trim() !== '' && !/^##\s/m.test(summary)
}

/** Added to the prompt when a model is asked a second time because of missing sections. */
export const SECTIONS_RETRY_LINE =
  '\n\nIMPORTANT: a previous answer ended the "summary" string after the quick recap. The "summary" string must contain the quick recap paragraph AND the "## Key Discussion Points" section with its topics, plus "## Decisions" / "## Open Questions" when there are any. Return the complete object.'
