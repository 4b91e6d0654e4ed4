import { ownItems, withMark } from '../../shared/meetings/lost-marks.ts'
import { isAutoMeetingTitle } from '../../shared/meetings/meeting-titles.ts'
import { NOTED } from '../../shared/meetings/summary-anchors.ts'
import { folderForId, readSession } from '../meetings/meeting-folders.ts'
import { getMeeting, setMeetingTitle } from '../meetings/meeting-store.ts'
import { readNotes } from '../meetings/notes.ts'
import { renameSince } from '../meetings/rename-speaker.ts'
import { fileSummary, learnFacts } from './afterwards/filing.ts'
import { copySummaryToPage } from './afterwards/summary-on-page.ts'
import { carryOverActions } from './carry-over-actions.ts'
import type { ParsedSummary } from './model/reply.ts'
import { clearSummaryPending } from './pending.ts'
import { transcriptForModel } from './prompt/model-transcript.ts'
import { hasFinalSummary, parsedFromStored, readStoredSummary, writeStoredSummary } from './stored-summary.ts'
import type { SummaryRun } from './summary-run.ts'

/**
 * Stores a summary that a model has written, gives the meeting its title if it has none, and, when the summary is
 * final, files what it teaches. Returns false and stores nothing when the user has deleted the meeting or written a
 * summary while the model was working.
 */
export async function storeResult(
  run: SummaryRun,
  generated: ParsedSummary,
  engine: string,
  { draft = false } = {},
): Promise<boolean> {
  const { id } = run
  const present = readStoredSummary(id)
  if (present?.userEdited && present.generatedAt !== run.replaces) {
    console.log(`[finalize] ${id}: summary hand-edited during the run — keeping the user's text`)
    return false
  }
  const named = renameSince(id, run.names, generated)
  // Some models forget the marks of what only the user's notes say, and others would then get it.
  const isOwn = ownItems(readNotes(id), [{ text: run.transcript }])
  const result = { ...named, summary: withMark(NOTED, named.summary, isOwn) }
  const isRegenerated = hasFinalSummary(id)
  if (!writeStoredSummary(id, recordOf(result, draft ? engine : undefined))) return false
  console.log(`[finalize] ${id}: summary engine ${engineLabel(engine)}${draft ? ' (draft)' : ''}`)

  carryOverActions(id, present, result)

  await nameMeeting(run, result.genTitle)
  void copySummaryToPage(id, { ...result }, { replaces: run.isWanted })
  // From now on, corrections that the user makes on the page are newer than their wish for a new summary, so they are
  // kept.
  run.isWanted = false
  const meeting = draft ? null : await getMeeting(id).catch(() => null)
  // What a meeting teaches is filed with its first final summary only. Its facts may have been lost if Ombrel was
  // closed at that moment, so they are checked again.
  if (meeting && isRegenerated) void learnFacts(meeting, result.remember)
  else if (meeting) void fileSummary(meeting, run.transcript, result)
  return true
}

function recordOf(result: ParsedSummary, draftEngine?: string) {
  return {
    summary: result.summary,
    actionItems: result.actionItems,
    waitingOn: result.waitingOn,
    followUps: result.followUps,
    remember: result.remember,
    ...(result.hasHandoff && { handoff: result.handoff }),
    ...(result.withoutGuests && { withoutGuests: result.withoutGuests }),
    // What a draft teaches is filed once it is final. That may be after a restart, so the draft keeps the entities and
    // the vocabulary.
    ...(draftEngine && {
      draft: true,
      finalTries: 0,
      draftEngine,
      entities: result.entities,
      vocabulary: result.vocabulary,
    }),
    source: 'deepseek',
    // Marks summaries written with a length budget for the whole meeting. Those without the mark may be too short and
    // are checked at the next start.
    lengthRule: 'total',
    generatedAt: new Date().toISOString(),
  }
}

async function nameMeeting(run: SummaryRun, title: string): Promise<void> {
  if (run.hasTitled || !title || !isAutoMeetingTitle(titleOf(run.id))) return
  run.hasTitled = true
  await setMeetingTitle(run.id, title).catch(() => {})
}

/** The present title, which the user may have changed while the summary was being written. */
function titleOf(id: string): string {
  return readSession(folderForId(id))?.title ?? ''
}

/** Names the engine for the log without its vendor, since users may send logs with an error report. */
function engineLabel(engine: string): string {
  return engine.replace(/^deepseek-pro/, 'in-house').replace(/^ombrel-pro/, 'in-house (pro)')
}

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
