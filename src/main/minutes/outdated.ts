// Which minutes a run writes again without being asked to. What the user wrote is never among them.

import type { MeetingRecord } from '../../shared/contract/meetings.ts'
import { onlyText, trimmed } from '../../shared/untrusted.ts'
import { readNotes } from '../meetings/notes.ts'
import type { StoredMinutes } from '../meetings/summary/minutes-file.ts'
import { tooShortToSummarize } from './too-short.ts'

const STALE_SIDECAR_MARGIN_MS = 60_000
/** A run that failed to improve minutes leaves them alone for a while. */
const GRACE_MS = 10 * 60_000

/** Minutes of a meeting that went on after them, that has grown since, or that got none. */
export function isOutdated(minutes: StoredMinutes, meeting: MeetingRecord): boolean {
  if (minutes.userEdited) return false
  return (
    sidecarIsStale(minutes, meeting) ||
    tooShortButContentGrew(minutes, meeting) ||
    sidecarLacksSummary(minutes)
  )
}

function sidecarIsStale(minutes: StoredMinutes, { endedAt = '' }: MeetingRecord): boolean {
  return Date.parse(endedAt) - writtenAt(minutes) > STALE_SIDECAR_MARGIN_MS
}

function tooShortButContentGrew(minutes: StoredMinutes, meeting: MeetingRecord): boolean {
  if (minutes.tooShort !== true || !isOld(minutes)) return false
  return !tooShortToSummarize(meeting.transcriptRaw, readNotes(meeting.id))
}

function sidecarLacksSummary(minutes: StoredMinutes): boolean {
  return minutes.tooShort !== true && !trimmed(minutes.summary) && isOld(minutes)
}

/** Also true for minutes without a readable time. */
function isOld(minutes: StoredMinutes): boolean {
  return !(Date.now() - writtenAt(minutes) < GRACE_MS)
}

function writtenAt({ generatedAt }: StoredMinutes): number {
  return Date.parse(onlyText(generatedAt) ?? '')
}
