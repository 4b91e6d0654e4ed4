import type { TranscriptSegment } from '../contract/meetings.ts'

/** Who speaks, as the meeting's page shows it. */
export function displaySpeaker({ speaker, channel }: Pick<TranscriptSegment, 'speaker' | 'channel'>): string {
  if (speaker) return speaker
  if (channel === 'mic') return 'You'
  return channel === 'system' ? 'Others' : channel
}
