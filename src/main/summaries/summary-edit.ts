import type { MeetingRecord } from '../../shared/contract/meetings.ts'
import { MeetingNotFound } from '../meetings/meeting-folders.ts'
import { getMeeting } from '../meetings/meeting-store.ts'
import { writeSummaryOnPage } from '../meetings/summary/summary-block.ts'
import { type StoredSummary, sectionsOf } from '../meetings/summary/summary-file.ts'
import { learnFromSummaryEdit } from '../memory/learning/summary-lessons.ts'
import { fileSummary } from './afterwards/filing.ts'
import { transcriptForModel } from './prompt/model-transcript.ts'
import { parsedFromStored, readStoredSummary, writeStoredSummary } from './stored-summary.ts'
import { notifySummaryUpdated } from './summary-events.ts'

/** Stores the summary as the user has edited it. From then on it is replaced only if the user asks for a new one. */
export async function setMeetingSummary(id: string, text: string): Promise<void> {
  const summary = text.trim()
  const meeting = await getMeeting(id)
  if (!meeting) throw new MeetingNotFound()
  const { actionItems, waitingOn, followUps, remember, withoutGuests } = meeting
  const stored = readStoredSummary(id)
  const edited = {
    summary,
    actionItems,
    waitingOn,
    followUps,
    remember,
    ...(withoutGuests && { withoutGuests }),
    source: meeting.finalizeSource ?? 'deepseek',
    userEdited: true,
    generatedAt: new Date().toISOString(),
  }
  if (!writeStoredSummary(id, edited)) throw new MeetingNotFound()
  if (stored?.draft) fileCorrected(meeting, stored, summary)
  const before = meeting.summary?.trim()
  if (before && before !== summary) void learnFromSummaryEdit(before, summary)
  void writeSummaryOnPage(id, edited, { edited: stored ? sectionsOf(stored) : undefined }).catch(() => {})
}

/** A draft that the user edits is final with that, so what it teaches is filed here. */
function fileCorrected(meeting: MeetingRecord, draft: StoredSummary, summary: string): void {
  const result = parsedFromStored({ ...draft, summary })
  if (result) void fileSummary(meeting, transcriptForModel(meeting), result)
  notifySummaryUpdated(meeting.id)
}
