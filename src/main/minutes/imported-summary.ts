/*
 * Takes a summary that is already stored as the meeting's minutes, without asking a model: mirrors
 * it, files it and ends the wait.
 */
import { getMeeting } from '../meetings/meeting-store.ts'
import { sediment } from './afterwards/filing.ts'
import { mirrorSummaryToSnapshot } from './afterwards/snapshot-mirror.ts'
import { clearSummaryPending } from './pending.ts'
import { transcriptForModel } from './prompt/model-transcript.ts'
import { draftFromSidecar, readSidecarRaw } from './stored-minutes.ts'

/** Keeps the summary that a meeting brought along from the phone; false when it brought none. */
export async function adoptImportedSummary(id: string): Promise<boolean> {
  const minutes = readSidecarRaw(id)
  const brought = minutes && !minutes.tooShort ? draftFromSidecar(minutes) : null
  const meeting = brought ? await getMeeting(id) : null
  // On false nothing was filed, and a pending entry stays for a later run.
  if (!brought || !meeting) return false
  console.log(`[finalize] ${id}: keeping the iPhone's summary`)
  // Neither step is awaited, so true can come back before they finish.
  void mirrorSummaryToSnapshot(id, { ...brought })
  void sediment(meeting, transcriptForModel(meeting), brought)
  clearSummaryPending(id)
  return true
}
