// Keeps the meetings that were read last. They open at once, and are read again while they are shown.

import type { MeetingRecord } from '../../src/shared/contract/meetings.ts'

/** Only a few meetings are kept, since each contains a whole transcript. */
const MOST_MEETINGS = 6

/** The oldest first. */
export const meetingCache = new Map<string, MeetingRecord>()

/** Keeps a meeting as the newest. If there are too many, the oldest is removed. */
export function rememberMeeting(meeting: MeetingRecord): void {
  meetingCache.delete(meeting.id)
  meetingCache.set(meeting.id, meeting)
  if (meetingCache.size > MOST_MEETINGS) meetingCache.delete(meetingCache.keys().next().value!)
}

export function forgetMeeting(id: string): void {
  meetingCache.delete(id)
}
