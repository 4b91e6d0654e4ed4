// Recognises recordings that were started by mistake, which are short, have no name and contain no words, and deletes
// them without asking.

import type { MeetingRecord } from '../../shared/contract/meetings.ts'
import { isAutoMeetingTitle } from '../../shared/meetings/meeting-titles.ts'
import { errMsg } from '../../shared/text.ts'
import { readInvite } from '../meetings/invite.ts'
import { deleteMeeting } from '../meetings/meeting-store.ts'
import { readNotes } from '../meetings/notes.ts'
import { isRecordedHere } from '../meetings/recorded-here.ts'
import { holdsNothingWritten } from '../meetings/stray-starts.ts'
import { pushToAll } from '../windows/push.ts'
import { spokenContent } from './too-short.ts'

const DISCARD_MAX_MS = 2 * 60_000

export async function isThrowaway(meeting: MeetingRecord): Promise<boolean> {
  const { id, folder, participants, transcriptRaw, health } = meeting
  // The recorder may still be writing into the folder.
  if (health?.endedUnexpectedly) return false
  const length = lengthOf(meeting)
  if (!(length >= 0 && length <= DISCARD_MAX_MS)) return false
  if (!isAutoMeetingTitle(meeting.title) && !hasCalendarTitle(meeting)) return false
  if (participants.some((name) => name.trim())) return false
  // `readNotes` also knows notes that could not be stored yet, as on a full disk.
  if (readNotes(id).trim()) return false
  if (!isRecordedHere(folder) || !holdsNothingWritten(id, folder)) return false
  // Every word counts, since a price or a phone number is said in a few seconds.
  return !spokenContent(transcriptRaw)
}

function lengthOf({ startedAt, endedAt = '' }: MeetingRecord): number {
  return Date.parse(endedAt) - Date.parse(startedAt)
}

function hasCalendarTitle({ folder, title }: MeetingRecord): boolean {
  return readInvite(folder).title.trim().toLowerCase() === title.trim().toLowerCase()
}

/** Deletes the recording. Returns false when that fails: it is then treated like any other meeting. */
export async function discardThrowaway(meeting: MeetingRecord): Promise<boolean> {
  const { id } = meeting
  try {
    await deleteMeeting(id)
  } catch (error) {
    console.warn(`[finalize] could not discard a throwaway recording: ${errMsg(error)}`)
    return false
  }
  const seconds = Math.round(lengthOf(meeting) / 1000)
  console.log(`[finalize] discarded a throwaway recording (${seconds} s, nothing said)`)
  pushToAll('meetings:summaryUpdated', { id })
  return true
}
