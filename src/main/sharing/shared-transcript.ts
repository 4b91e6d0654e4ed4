import type { MeetingRecord } from '../../shared/contract/meetings.ts'
import { displaySpeaker } from '../../shared/meetings/display-speaker.ts'
import { transcriptMarkdown } from '../../shared/meetings/transcript-markdown.ts'

/** Returns a meeting's transcript for other people. The lines of the user have their name instead of "You". */
export function sharedTranscript(
  { segments, transcriptRaw }: Pick<MeetingRecord, 'segments' | 'transcriptRaw'>,
  senderName: string,
): string {
  if (segments.length === 0) return transcriptRaw.trim()
  return transcriptMarkdown(segments, (segment) => {
    const isUser = !segment.speaker && segment.channel === 'mic'
    return isUser && senderName ? senderName : displaySpeaker(segment)
  }).trim()
}
