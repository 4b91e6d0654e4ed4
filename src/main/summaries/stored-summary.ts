// Reads and writes the stored summary of a meeting. These functions don't wait for anything, so no change of the user
// can get lost between reading and writing.

import { sanitizeHandoff } from '../../shared/meetings/hand-off.ts'
import { filledTexts, trimmed } from '../../shared/untrusted.ts'
import { folderForId, hasSession } from '../meetings/meeting-folders.ts'
import {
  readSummaryFile,
  type StoredSummary,
  summaryFile,
  withoutGuestsIn,
} from '../meetings/summary/summary-file.ts'
import { entitiesOf, hasSlots, type ParsedSummary, parseSummaryReply, vocabularyOf } from './model/reply.ts'
import type { SummaryPrompt } from './prompt/prompt.ts'
import { summaryText } from './summary-text.ts'

/** Returns null when there is no summary or when its file is damaged. */
export function readStoredSummary(id: string): StoredSummary | null {
  return readSummaryFile(folderForId(id))
}

export function isStored(id: string): boolean {
  return hasSession(folderForId(id))
}

/**
 * Replaces the stored summary. Returns false when the meeting has been deleted, so that its folder doesn't come back.
 */
export function writeStoredSummary(id: string, stored: StoredSummary): boolean {
  if (!isStored(id)) return false
  summaryFile(folderForId(id)).write(stored)
  return true
}

/** Changes some fields of the stored summary. An error is ignored, since these fields only say how the writing went. */
export function updateStoredSummary(id: string, fields: StoredSummary): void {
  const stored = readStoredSummary(id)
  try {
    if (stored) writeStoredSummary(id, { ...stored, ...fields })
  } catch {
    // The state file has already logged the error.
  }
}

export function hasFinalSummary(id: string): boolean {
  const stored = readStoredSummary(id)
  return stored !== null && !stored.draft && summaryText(stored.summary) !== ''
}

/**
 * Reads the reply of a model that was asked for the summary of a meeting. If it doesn't say when only colleagues were there, what an
 * earlier reply has said still holds.
 */
export function parsedReply(
  { id, transcript }: SummaryPrompt,
  reply: Record<string, unknown>,
): ParsedSummary | null {
  const { withoutGuests: times } = withoutGuestsIn(readStoredSummary(id) ?? {})
  return parseSummaryReply({ without_guests: { times }, ...reply }, transcript)
}

/** Returns a stored summary in the form in which models deliver one, or null when it has no text. */
export function parsedFromStored(stored: StoredSummary): ParsedSummary | null {
  const summary = trimmed(stored.summary)
  if (!summary) return null
  const handoff = sanitizeHandoff(stored.handoff)
  return {
    summary,
    actionItems: filledTexts(stored.actionItems),
    waitingOn: filledTexts(stored.waitingOn),
    followUps: filledTexts(stored.followUps),
    remember: filledTexts(stored.remember),
    handoff,
    hasHandoff: hasSlots(handoff),
    entities: entitiesOf(stored.entities),
    vocabulary: vocabularyOf(stored.vocabulary),
    genTitle: '',
    ...withoutGuestsIn(stored),
  }
}
