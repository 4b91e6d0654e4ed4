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

/** Names the two sides of a recording in the text of a page, where the local service calls them "mic" and "system". */
export function withSidesNamed(text: string, mic = 'You'): string {
  return text.replace(/^(#{2,4}) mic\b/gm, `$1 ${mic}`).replace(/^(#{2,4}) system\b/gm, '$1 Others')
}
