import { getMeeting } from '../meetings/meeting-store.ts'
import { fileSummary } from './afterwards/filing.ts'
import { copySummaryToPage } from './afterwards/summary-on-page.ts'
import { clearSummaryPending } from './pending.ts'
import { transcriptForModel } from './prompt/model-transcript.ts'
import { parsedFromStored, readStoredSummary } from './stored-summary.ts'

/**
 * Keeps the summary that a meeting from the phone came with, and files what it teaches. Returns false when there is
 * none.
 */
export async function adoptImportedSummary(id: string): Promise<boolean> {
  const stored = readStoredSummary(id)
  const imported = stored && !stored.tooShort ? parsedFromStored(stored) : null
  const meeting = imported ? await getMeeting(id) : null
  if (!imported || !meeting) return false
  console.log(`[finalize] ${id}: keeping the iPhone's summary`)
  void copySummaryToPage(id, { ...imported })
  void fileSummary(meeting, transcriptForModel(meeting), imported)
  clearSummaryPending(id)
  return true
}
