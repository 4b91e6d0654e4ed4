import type { TranscriptSegment } from '../contract/meetings.ts'
import { displaySpeaker } from './display-speaker.ts'

/** A transcript as text: every block is headed by who spoke and when. */
export function transcriptMarkdown(
  segments: TranscriptSegment[],
  nameOf: (segment: TranscriptSegment) => string = displaySpeaker,
): string {
  return segments
    .map((segment) => `## ${nameOf(segment)}  _(${segment.time ?? ''})_\n\n${segment.text}\n`)
    .join('\n')
}
