import { getMeeting } from '../meetings/meeting-store.ts'
import { writeSnapshotSummary } from '../meetings/snapshot-page.ts'
import { learnFromSummaryEdit } from '../memory/learning/summary-lessons.ts'
import { writeSidecar } from './sidecar.ts'

/** Stores the summary as the user wrote it. From then on only the user's wish replaces it. */
export async function setMeetingSummary(id: string, text: string): Promise<void> {
  const summary = text.trim()
  const meeting = await getMeeting(id)
  if (!meeting) throw new Error('Meeting not found')
  const { actionItems, waitingOn, followUps, remember, wiki } = meeting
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
  const before = meeting.summary?.trim()
  if (before && before !== summary) void learnFromSummaryEdit(before, summary)
  void writeSnapshotSummary(id, wiki, edited).catch(() => {})
}
