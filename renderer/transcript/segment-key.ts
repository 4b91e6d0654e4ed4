import type { TranscriptSegment } from '../../src/shared/contract/meetings.ts'

/** Returns about how high a line of a transcript is, in pixels. */
export const segmentHeight = () => 28

/**
 * Identifies a line of a transcript in a long list, which remembers how high each line is. The key changes when the speaker
 * becomes known, because the name can make the line higher.
 */
export function transcriptSegmentKey({ channel, speaker, time }: TranscriptSegment, index: number): string {
  return `${index}-${channel}-${speaker ?? ''}-${time || 'no-time'}`
}
