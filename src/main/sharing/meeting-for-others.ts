import type { MeetingRecord } from '../../shared/contract/meetings.ts'
import { withoutHidden } from '../../shared/knowledge/shown-text.ts'
import { notesWithoutImages } from '../../shared/meetings/note-images.ts'
import { withoutOwnNotes } from '../../shared/meetings/own-notes.ts'
import { NOTED } from '../../shared/meetings/summary-anchors.ts'
import { getMeeting } from '../meetings/meeting-store.ts'
import { readNotes } from '../meetings/notes.ts'

/** A meeting as other people may read it, and the user's notes when these go along. Throws a sentence for the user. */
export async function meetingForOthers(
  id: string,
  includeNotes: boolean,
): Promise<{ meeting: MeetingRecord; notes: string }> {
  const stored = await getMeeting(id)
  if (!stored) throw new Error("Couldn't find that meeting.")
  const meeting = { ...stored, summary: withoutHidden(stored.summary ?? '') }
  const notes = readNotes(id)
  if (!includeNotes) return { meeting: withoutOwnNotes(meeting, notes), notes: '' }
  return {
    // Readers who have the notes need no mark of what comes from there.
    meeting: { ...meeting, summary: meeting.summary.replaceAll(` ${NOTED}`, '') },
    notes: notesWithoutImages(withoutHidden(notes)).trim(),
  }
}
