import type { MeetingRecord } from '../../../src/shared/contract/meetings.ts'
import { withoutOwnNotes } from '../../../src/shared/meetings/own-notes.ts'
import { usePage } from './page-state.ts'

/**
 * Returns the meeting without what only the user's notes say: what is copied here is usually pasted into mails and chats to other
 * people.
 */
export function meetingToCopy(): MeetingRecord | null {
  const { meeting, notes } = usePage.getState()
  return meeting && withoutOwnNotes(meeting, notes ?? '')
}
