import type { TranscriptSegment } from '../../src/shared/contract/meetings.ts'

/** Returns about how high a line of a transcript is, in pixels. */
export const segmentHeight = () => 28

/**
 * Identifies a line of a transcript. The key stays the same when the speaker becomes known a moment after the words. Otherwise the
 * line would be drawn anew, and screen readers would read it out a second time.
 */
export function transcriptSegmentKey({ channel, time }: TranscriptSegment, index: number): string {
  return `${index}-${channel}-${time || 'no-time'}`
}
