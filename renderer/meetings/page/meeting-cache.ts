// The meetings that were read last, so that one of them opens at once while it is read again.

import type { MeetingRecord } from '../../../src/shared/contract/meetings.ts'

// A record holds a whole transcript.
const DETAIL_CACHE_MAX = 6

export const detailCache = new Map<string, MeetingRecord>()

/** Keeps it as the newest; the one that was kept the longest makes room. */
export function rememberMeeting(meeting: MeetingRecord): void {
  detailCache.delete(meeting.id)
  detailCache.set(meeting.id, meeting)
  if (detailCache.size > DETAIL_CACHE_MAX) detailCache.delete(detailCache.keys().next().value!)
}

export function forgetMeeting(id: string): void {
  detailCache.delete(id)
}
