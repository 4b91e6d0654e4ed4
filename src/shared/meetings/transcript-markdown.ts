import type { TranscriptSegment } from '../contract/meetings.ts'
import { displaySpeaker } from './display-speaker.ts'

/** A transcript as Markdown. The heading of each block says who spoke, and when. */
export function transcriptMarkdown(
  segments: TranscriptSegment[],
  nameOf: (segment: TranscriptSegment) => string = displaySpeaker,
): string {
  return segments
    .map((segment) => `## ${nameOf(segment)}  _(${segment.time ?? ''})_\n\n${segment.text}\n`)
    .join('\n')
}
