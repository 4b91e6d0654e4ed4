// Decides which summaries are written again without the user asking for it. Summaries that the user has written never
// are.

import type { MeetingRecord } from '../../shared/contract/meetings.ts'
import { onlyText, trimmed } from '../../shared/untrusted.ts'
import { readNotes } from '../meetings/notes.ts'
import type { StoredSummary } from '../meetings/summary/summary-file.ts'
import { tooShortToSummarize } from './too-short.ts'

const END_MARGIN_MS = 60_000
/** After an attempt to improve a summary has failed, it is left alone for this long. */
const GRACE_MS = 10 * 60_000

/**
 * Whether the meeting went on after its summary was written, has got enough text for one since, or has a summary
 * without any text.
 */
export function isOutdated(stored: StoredSummary, meeting: MeetingRecord): boolean {
  if (stored.userEdited) return false
  return meetingWentOn(stored, meeting) || hasGrownEnough(stored, meeting) || hasNoText(stored)
}

function meetingWentOn(stored: StoredSummary, { endedAt = '' }: MeetingRecord): boolean {
  return Date.parse(endedAt) - writtenAt(stored) > END_MARGIN_MS
}

function hasGrownEnough(stored: StoredSummary, meeting: MeetingRecord): boolean {
  if (stored.tooShort !== true || !isOld(stored)) return false
  return !tooShortToSummarize(meeting.transcriptRaw, readNotes(meeting.id))
}

function hasNoText(stored: StoredSummary): boolean {
  return stored.tooShort !== true && !trimmed(stored.summary) && isOld(stored)
}

/** Also true when the time of the summary can't be read. */
function isOld(stored: StoredSummary): boolean {
  return !(Date.now() - writtenAt(stored) < GRACE_MS)
}

function writtenAt({ generatedAt }: StoredSummary): number {
  return Date.parse(onlyText(generatedAt) ?? '')
}
