import type { TranscriptSegment } from '../contract/meetings.ts'

/** The name that a meeting's page shows for the speaker of a segment. */
export function displaySpeaker({ speaker, channel }: Pick<TranscriptSegment, 'speaker' | 'channel'>): string {
  if (speaker) return speaker
  if (channel === 'mic') return 'You'
  return channel === 'system' ? 'Others' : channel
}
