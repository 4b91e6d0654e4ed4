// What the user has captured in the last seven days, for Home and for the weekly digest.

import type { CaptureStats, MeetingListItem } from '../../shared/contract/meetings.ts'
import { listHistory } from '../dictation/history.ts'
import { journalLinesSince } from '../knowledge/journal.ts'
import { listMeetings } from '../meetings/meeting-store.ts'

const WEEK_MS = 7 * 24 * 60 * 60 * 1000
/** Nobody has more in a week, and reading all meetings of many years would take long. */
const MOST_MEETINGS = 100

export interface Week {
  since: number
  /** The newest first. */
  meetings: MeetingListItem[]
  dictations: number
  /** The lines of the journal, the oldest first. */
  journal: string[]
}

export async function lastSevenDays(): Promise<Week> {
  const since = Date.now() - WEEK_MS
  const meetings = await listMeetings(MOST_MEETINGS)
  return {
    since,
    meetings: meetings.filter(({ startedAt }) => Date.parse(startedAt) >= since),
    dictations: listHistory().filter(
      ({ ts, mode, status }) => ts >= since && mode === 'fix' && status === 'ok',
    ).length,
    journal: journalLinesSince(since),
  }
}

export async function captureStats(): Promise<CaptureStats> {
  const { meetings, dictations, journal } = await lastSevenDays()
  return { meetings: meetings.length, dictations, journalEntries: journal.length }
}
