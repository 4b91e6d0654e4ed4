import type { MeetingRecord } from '../../shared/contract/meetings.ts'
import { MeetingNotFound } from '../meetings/meeting-folders.ts'
import { getMeeting } from '../meetings/meeting-store.ts'
import { writeSummaryOnPage } from '../meetings/summary/summary-block.ts'
import { type StoredSummary, sectionsOf } from '../meetings/summary/summary-file.ts'
import { learnFromSummaryEdit } from '../memory/learning/summary-lessons.ts'
import { fileSummary } from './afterwards/filing.ts'
import { carryOverActions } from './carry-over-actions.ts'
import { transcriptForModel } from './prompt/model-transcript.ts'
import { parsedFromStored, readStoredSummary, writeStoredSummary } from './stored-summary.ts'
import { notifySummaryUpdated } from './summary-events.ts'

/** Stores the summary as the user has edited it, which also shows how they want the next ones. */
export async function setMeetingSummary(id: string, text: string): Promise<void> {
  const summary = text.trim()
  const before = await correctMinutes(id, { summary })
  if (before && before !== summary) void learnFromSummaryEdit(before, summary)
}

type Minutes = Pick<MeetingRecord, 'summary' | 'actionItems' | 'waitingOn' | 'followUps'>

/**
 * Stores what the user has corrected in the minutes, or has had the assistant correct, and returns the summary before. From then on, the
 * minutes are replaced only if the user asks for new ones.
 */
export async function correctMinutes(id: string, corrected: Partial<Minutes>): Promise<string> {
  const meeting = await getMeeting(id)
  if (!meeting) throw new MeetingNotFound()
  const { summary = '', actionItems, waitingOn, followUps, remember, withoutGuests } = meeting
  const stored = readStoredSummary(id)
  const minutes = { summary, actionItems, waitingOn, followUps }
  const edited = {
    ...sectionsOf({ ...minutes, ...corrected, withoutGuests }),
    remember,
    ...(withoutGuests && { withoutGuests }),
    source: meeting.finalizeSource ?? 'deepseek',
    userEdited: true,
    generatedAt: new Date().toISOString(),
  }
  if (!writeStoredSummary(id, edited)) throw new MeetingNotFound()
  carryOverActions(id, minutes, edited)
  if (stored?.draft) fileCorrected(meeting, { ...stored, ...corrected })
  void writeSummaryOnPage(id, edited, { edited: stored ? sectionsOf(stored) : undefined }).catch(() => {})
  return summary.trim()
}

/** A draft that the user edits is final with that, so what it teaches is filed here. */
function fileCorrected(meeting: MeetingRecord, corrected: StoredSummary): void {
  const result = parsedFromStored(corrected)
  if (result) void fileSummary(meeting, transcriptForModel(meeting), result)
  notifySummaryUpdated(meeting.id)
}
