// What a question about the meeting is answered from.

import type { MeetingRecord } from '../../../../src/shared/contract/meetings.ts'
import { plainSummary } from '../../../../src/shared/summary-anchors.ts'
import { wholeTranscript } from '../transcript-text.ts'

const TRANSCRIPT = 'TRANSCRIPT:'

export function askContext(meeting: MeetingRecord): string {
  const { title, summary } = meeting
  const minutes = summary ? `SUMMARY: ${plainSummary(summary)}\n` : ''
  return `MEETING: ${title}\n${minutes}${TRANSCRIPT}\n${wholeTranscript(meeting)}`
}

const MOST_CHARACTERS = 9000
const MOST_BEFORE_TRANSCRIPT = 4000
const HEAD_WITHOUT_TRANSCRIPT = 2500

/** A long context loses its middle: the summary before the transcript and the meeting's end answer the most. */
export function fitContext(context: string, max = MOST_CHARACTERS): string {
  if (context.length <= max) return context
  const transcriptAt = context.indexOf(TRANSCRIPT)
  const head =
    transcriptAt > 0
      ? Math.min(transcriptAt + TRANSCRIPT.length, MOST_BEFORE_TRANSCRIPT)
      : HEAD_WITHOUT_TRANSCRIPT
  return `${context.slice(0, head)}\n…\n${context.slice(head - max)}`
}
