// The meetings that were read last, so that one of them opens at once while it is read again.

import type { MeetingRecord } from '../../../src/shared/contract/meetings.ts'

// A record holds a whole transcript.
const DETAIL_CACHE_MAX = 6

export const detailCache = new Map<string, MeetingRecord>()
/** The user's notes by the meetings' ids. */
export const notesCache = new Map<string, string>()

/** Keeps a value as the newest; the one that was kept the longest makes room. */
export function remember<Value>(cache: Map<string, Value>, key: string, value: Value): void {
  cache.delete(key)
  cache.set(key, value)
  if (cache.size > DETAIL_CACHE_MAX) cache.delete(cache.keys().next().value!)
}

export function forgetMeeting(id: string): void {
  detailCache.delete(id)
  notesCache.delete(id)
}
