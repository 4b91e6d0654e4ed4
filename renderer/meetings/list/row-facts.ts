// Finds out what the row of a meeting says beside its title.

import type { MeetingListItem } from '../../../src/shared/contract/meetings.ts'
import { isLiveStatus } from '../../../src/shared/meetings/meeting-status.ts'
import { NOTES_OFFERED_MS } from '../../../src/shared/meetings/usual-notes.ts'
import { pad2 } from '../../../src/shared/two-digits.ts'

const MINUTE_MS = 60_000

/** Returns how long a meeting took, such as "42 min" or "1h 05m"; empty if that isn't known. */
export function meetingDuration(startedAt: string, endedAt: string | undefined): string {
  const length = Date.parse(endedAt ?? '') - Date.parse(startedAt)
  if (!(length >= 0)) return ''
  const minutes = Math.round(length / MINUTE_MS)
  if (minutes < 1) return '<1 min'
  return minutes < 60 ? `${minutes} min` : `${Math.floor(minutes / 60)}h ${pad2(minutes % 60)}m`
}

/** Whether the notes could be sent to the people in the invite, and the user has neither done so nor declined. */
export function notSharedYet(meeting: MeetingListItem): boolean {
  if (!meeting.invited || meeting.notesShared || meeting.notesDismissed) return false
  if (isLiveStatus(meeting.status) || meeting.summaryState !== 'ready') return false
  return Date.now() - Date.parse(meeting.startedAt) < NOTES_OFFERED_MS
}

interface Badge {
  text: string
  title?: string
}

/** Returns short remarks on how a meeting was recorded, and on what is still missing. */
export function badges(meeting: MeetingListItem): Badge[] {
  const { kind, mode } = meeting
  const found: Badge[] = []
  if (kind === 'note') found.push({ text: 'voice note', title: 'A note you recorded for yourself' })
  if (mode === 'ios') {
    found.push({ text: 'from iPhone', title: 'Recorded on your iPhone and sent to this Mac' })
  }
  const summary = summaryBadge(meeting)
  return summary ? [...found, summary] : found
}

/** Returns the remark on the summary of a meeting; null if the summary is finished, or the meeting still running. */
export function summaryBadge({ status, hasTranscript, summaryState }: MeetingListItem): Badge | null {
  if (isLiveStatus(status)) return null
  return hasTranscript ? (SUMMARY_BADGES[summaryState] ?? null) : { text: 'no transcript' }
}

const SUMMARY_BADGES: Partial<Record<MeetingListItem['summaryState'], Badge>> = {
  none: { text: 'no summary yet', title: 'Open the meeting to write it' },
  writing: { text: 'summarizing…', title: 'The summary will be here in a moment' },
  draft: { text: 'draft', title: 'A quick draft — the polished summary is on its way' },
}
