import type { TranscriptSegment } from '../../src/shared/contract/meetings.ts'

/** About how high a line of a transcript is, in pixels. */
export const SEGMENT_HEIGHT = 28

/** A line whose speaker becomes known later counts as another one, because the name can make it longer. */
export function transcriptSegmentKey({ channel, speaker, time }: TranscriptSegment, index: number): string {
  return `${index}-${channel}-${speaker ?? ''}-${time || 'no-time'}`
}
