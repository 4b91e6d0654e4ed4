// A recording that was started by mistake: short, unnamed, and not a word in it. It goes without a question.

import type { MeetingRecord } from '../../shared/contract/meetings.ts'
import { isAutoMeetingTitle } from '../../shared/meetings/meeting-titles.ts'
import { errMsg } from '../../shared/text.ts'
import { hasContext } from '../meetings/context.ts'
import { readInvite } from '../meetings/invite.ts'
import { deleteMeeting } from '../meetings/meeting-store.ts'
import { hasNoteImages, readNotes } from '../meetings/notes.ts'
import { hasSound } from '../meetings/sound.ts'
import { pushToAll } from '../windows/push.ts'
import { spokenContent } from './too-short.ts'

const DISCARD_MAX_MS = 2 * 60_000

export async function isThrowaway(meeting: MeetingRecord): Promise<boolean> {
  const { id, folder, participants, transcriptRaw, health } = meeting
  // The recorder may be writing in the folder still.
  if (health?.endedUnexpectedly) return false
  const length = lengthOf(meeting)
  if (!(length >= 0 && length <= DISCARD_MAX_MS)) return false
  if (!isAutoMeetingTitle(meeting.title) && !hasCalendarTitle(meeting)) return false
  if (participants.some((name) => name.trim())) return false
  // On a full disk they may not be in the folder yet.
  if (readNotes(id).trim()) return false
  if (hasContext(folder) || hasNoteImages(folder) || hasSound(folder)) return false
  // A price and a phone number are said in a few seconds.
  return !spokenContent(transcriptRaw)
}

function lengthOf({ startedAt, endedAt = '' }: MeetingRecord): number {
  return Date.parse(endedAt) - Date.parse(startedAt)
}

function hasCalendarTitle({ folder, title }: MeetingRecord): boolean {
  return readInvite(folder).title.trim().toLowerCase() === title.trim().toLowerCase()
}

/** False when it can't be deleted: then it is a meeting like any other. */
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
