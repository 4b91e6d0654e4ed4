import type { MeetingRecord } from '../../../src/shared/contract/meetings.ts'
import { withoutOwnNotes } from '../../../src/shared/meetings/own-notes.ts'
import { usePage, wholeMeeting } from './page-state.ts'

/**
 * Returns the meeting without what only the user's notes say: what is copied here is usually pasted into mails and chats to other
 * people.
 */
export async function meetingToCopy(): Promise<MeetingRecord | null> {
  const { meeting, notes } = usePage.getState()
  return meeting && withoutOwnNotes(await wholeMeeting(meeting), notes ?? '')
}
