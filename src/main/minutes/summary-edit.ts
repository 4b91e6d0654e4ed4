/*
 * Puts the user's own text in the place of a meeting's summary and passes the change on. The
 * minutes file is written first, and a failure there ends the edit with an error. Filing a
 * corrected draft, learning from the difference and copying to the wiki page follow in the
 * background, and the caller doesn't wait for them.
 */
import type { MeetingRecord } from '../../shared/contract/meetings.ts'
import { getMeeting } from '../meetings/meeting-store.ts'
import { writeSnapshotSummary } from '../meetings/snapshot-blocks.ts'
import { type StoredMinutes, sectionsOf } from '../meetings/summary/minutes-file.ts'
import { learnFromSummaryEdit } from '../memory/learning/summary-lessons.ts'
import { sediment } from './afterwards/filing.ts'
import { transcriptForModel } from './prompt/model-transcript.ts'
import { draftFromSidecar, readSidecarRaw, writeSidecar } from './stored-minutes.ts'
import { notifySummaryUpdated } from './summary-events.ts'

/** Stores the summary as the user wrote it. From then on only the user's wish replaces it. */
export async function setMeetingSummary(id: string, text: string): Promise<void> {
  const summary = text.trim()
  const meeting = await getMeeting(id)
  if (!meeting) throw new Error('Meeting not found')
  // The file is replaced whole, so the lists have to be carried over or they would be lost with
  // the edit.
  const { actionItems, waitingOn, followUps, remember } = meeting
  // Has to be read before the write below, which removes the draft mark and the old sections.
  // Without that mark a polished pass that still runs finds no draft and stops.
  const stored = readSidecarRaw(id)
  const edited = {
    summary,
    actionItems,
    waitingOn,
    followUps,
    remember,
    source: meeting.finalizeSource ?? 'deepseek',
    userEdited: true,
    generatedAt: new Date().toISOString(),
  }
  if (!writeSidecar(id, edited)) throw new Error('Meeting not found')
  if (stored?.draft) fileCorrected(meeting, stored, summary)
  const before = meeting.summary?.trim()
  if (before && before !== summary) void learnFromSummaryEdit(before, summary)
  void writeSnapshotSummary(id, edited, { edited: stored ? sectionsOf(stored) : undefined }).catch(() => {})
}

/** A draft that the user corrects is final with that, and nothing else files what it taught. */
function fileCorrected(meeting: MeetingRecord, draft: StoredMinutes, summary: string): void {
  // The user's text goes in with the draft's own lists, names and vocabulary. When the text is
  // empty there are no minutes to file, but the windows are told all the same.
  const minutes = draftFromSidecar({ ...draft, summary })
  if (minutes) void sediment(meeting, transcriptForModel(meeting), minutes)
  notifySummaryUpdated(meeting.id)
}
