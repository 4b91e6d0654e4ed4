// What the user has captured in the last seven days, for Home and for the weekly digest.

import type { CaptureStats } from '../../shared/contract/home.ts'
import type { MeetingListItem } from '../../shared/contract/meetings.ts'
import { dayOf, shiftDay } from '../../shared/dates/days.ts'
import { isLive } from '../../shared/meetings/meeting-status.ts'
import { listHistory } from '../dictation/dictation-history.ts'
import { journalLinesSince, lineOfDictation } from '../knowledge/journal.ts'
import { dayOfMeeting, folderForId } from '../meetings/meeting-folders.ts'
import { newestIds, readListItem, sortByStart } from '../meetings/meeting-store.ts'
import { MEETING_ICON } from '../summaries/afterwards/meeting-lines.ts'

const WEEK_MS = 7 * 24 * 60 * 60 * 1000

export interface Week {
  since: number
  /** Without voice notes and a meeting that is still running, the newest first. */
  meetings: MeetingListItem[]
  dictations: number
  /** The lines of the journal, the oldest first. */
  journal: string[]
  /** How many of these lines are about neither a meeting nor a dictation, which are counted by themselves. */
  otherEntries: number
}

export async function lastSevenDays(): Promise<Week> {
  const since = Date.now() - WEEK_MS
  const journal = journalLinesSince(since)
  const dictations = listHistory().filter(
    ({ ts, mode, status }) => ts >= since && mode === 'fix' && status === 'ok',
  )
  const dictated = new Set(dictations.map(({ result, ts }) => lineOfDictation(result, new Date(ts))))
  const isOther = (line: string) => !dictated.has(line) && !line.includes(`** — ${MEETING_ICON} `)
  return {
    since,
    meetings: await meetingsSince(since),
    dictations: dictations.length,
    journal,
    otherEntries: journal.filter(isOther).length,
  }
}

async function meetingsSince(since: number): Promise<MeetingListItem[]> {
  // A meeting that was recorded in another time zone may lie in the folder of the day before.
  const firstDay = shiftDay(dayOf(since), -1)
  const meetings: MeetingListItem[] = []
  for (const id of newestIds()) {
    if (dayOfMeeting(id) < firstDay) break
    const meeting = await readListItem(id, folderForId(id))
    if (!meeting || meeting.kind === 'note' || isLive(meeting)) continue
    if (Date.parse(meeting.startedAt) >= since) meetings.push(meeting)
  }
  return sortByStart(meetings)
}

export async function captureStats(): Promise<CaptureStats> {
  const { meetings, dictations, otherEntries } = await lastSevenDays()
  return { meetings: meetings.length, dictations, journalEntries: otherEntries }
}
