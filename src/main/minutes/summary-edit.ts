import { getMeeting } from '../meetings/meeting-store.ts'
import { sectionsOf } from '../meetings/minutes-file.ts'
import { writeSnapshotSummary } from '../meetings/snapshot-blocks.ts'
import { learnFromSummaryEdit } from '../memory/learning/summary-lessons.ts'
import { readSidecarRaw, writeSidecar } from './sidecar.ts'

/** Stores the summary as the user wrote it. From then on only the user's wish replaces it. */
export async function setMeetingSummary(id: string, text: string): Promise<void> {
  const summary = text.trim()
  const meeting = await getMeeting(id)
  if (!meeting) throw new Error('Meeting not found')
  const { actionItems, waitingOn, followUps, remember } = meeting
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
  const before = meeting.summary?.trim()
  if (before && before !== summary) void learnFromSummaryEdit(before, summary)
  void writeSnapshotSummary(id, edited, { edited: stored ? sectionsOf(stored) : undefined }).catch(() => {})
}
