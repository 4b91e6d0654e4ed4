import type { MeetingRecord } from '../../shared/contract/meetings.ts'
import { withoutHidden } from '../../shared/knowledge/shown-text.ts'
import { within } from '../../shared/meetings/moments.ts'
import { notesWithoutImages } from '../../shared/meetings/note-images.ts'
import { withoutOwnNotes } from '../../shared/meetings/own-notes.ts'
import { NOTED } from '../../shared/meetings/summary-anchors.ts'
import { withoutRevisions } from '../../shared/meetings/summary-revisions.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { getMeeting } from '../meetings/meeting-store.ts'
import { readNotes } from '../meetings/notes.ts'

/**
 * Returns a meeting without what only the user may read, and the user's notes if these are to be included. Throws a
 * sentence for the user if the meeting doesn't exist.
 */
export async function meetingForOthers(
  id: string,
  includeNotes: boolean,
): Promise<{ meeting: MeetingRecord; notes: string }> {
  const stored = await getMeeting(id)
  if (!stored) throw new ErrorForUser({ en: "Couldn't find that meeting.", zh: '找不到这场会议。' })
  const isInternal = within(stored.withoutGuests ?? [])
  const meeting = {
    ...stored,
    summary: withoutHidden(stored.summary ?? ''),
    segments: stored.segments.filter(({ time = '' }) => !isInternal(time.split(' ')[0]!)),
  }
  const notes = readNotes(id)
  if (!includeNotes) return { meeting: withoutOwnNotes(meeting, notes), notes: '' }
  // The summary marks what comes from the user's notes. Readers who get the notes don't need these marks.
  const withNotes = reworded(meeting, (text) => text.replaceAll(NOTED, '').trimEnd())
  return {
    meeting: withoutOwnNotes(withNotes, ''),
    notes: notesWithoutImages(withoutHidden(withoutRevisions(notes)), { inPlace: '' }).trim(),
  }
}

/** The meeting with a change in its summary and in each item. */
function reworded(meeting: MeetingRecord, change: (text: string) => string): MeetingRecord {
  return {
    ...meeting,
    summary: change(meeting.summary ?? ''),
    actionItems: meeting.actionItems.map(change),
    waitingOn: meeting.waitingOn.map(change),
    followUps: meeting.followUps.map(change),
  }
}
