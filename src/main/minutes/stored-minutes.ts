// How runs read and write the minutes of a meeting. Neither ever waits, so nothing that the user changes meanwhile can
// get lost between the two.

import { sanitizeHandoff } from '../../shared/meetings/handoff.ts'
import { filledTexts, trimmed } from '../../shared/untrusted.ts'
import { folderForId, hasSession } from '../meetings/meeting-folders.ts'
import { minutesFile, readMinutes, type StoredMinutes } from '../meetings/summary/minutes-file.ts'
import { entitiesOf, hasSlots, type ParsedMinutes, vocabularyOf } from './model/reply.ts'
import { summaryText } from './summary-text.ts'

/** Null when there is none, and for a damaged one. */
export function readSidecarRaw(id: string): StoredMinutes | null {
  return readMinutes(folderForId(id))
}

export function isStored(id: string): boolean {
  return hasSession(folderForId(id))
}

/** Replaces the minutes whole. False when the meeting is gone: its folder must not come back. */
export function writeSidecar(id: string, minutes: StoredMinutes): boolean {
  if (!isStored(id)) return false
  minutesFile(folderForId(id)).write(minutes)
  return true
}

/** Notes how a run went and keeps the minutes themselves. Nothing is lost when it fails. */
export function patchSidecar(id: string, fields: StoredMinutes): void {
  const minutes = readSidecarRaw(id)
  try {
    if (minutes) writeSidecar(id, { ...minutes, ...fields })
  } catch {
    // The store has logged it.
  }
}

export function sidecarHasFinalSummary(id: string): boolean {
  const minutes = readSidecarRaw(id)
  return minutes !== null && !minutes.draft && summaryText(minutes.summary) !== ''
}

/** What a draft holds, for the case that nothing better comes; null when it has no summary. */
export function draftFromSidecar(minutes: StoredMinutes): ParsedMinutes | null {
  const summary = trimmed(minutes.summary)
  if (!summary) return null
  const handoff = sanitizeHandoff(minutes.handoff)
  return {
    summary,
    actionItems: filledTexts(minutes.actionItems),
    waitingOn: filledTexts(minutes.waitingOn),
    followUps: filledTexts(minutes.followUps),
    remember: filledTexts(minutes.remember),
    handoff,
    hasHandoff: hasSlots(handoff),
    entities: entitiesOf(minutes.entities),
    vocabulary: vocabularyOf(minutes.vocabulary),
    genTitle: '',
  }
}
