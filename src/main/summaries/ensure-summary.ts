// Makes sure that a meeting has its summary. Other code calls `ensureSummary` whenever a summary may be missing, as
// often as it likes: it alone decides whether there is anything to do.

import { existsSync } from 'node:fs'
import type { FinalizeResult, MeetingRecord } from '../../shared/contract/meetings.ts'
import { errMsg } from '../../shared/text.ts'
import { delay } from '../foundation/delay.ts'
import { reportError } from '../gateway/error-reports.ts'
import { modelFailure } from '../gateway/model-failure.ts'
import { getMeeting, stillRecording } from '../meetings/meeting-store.ts'
import { summaryPath } from '../meetings/summary/summary-file.ts'
import { whileWriting } from './being-written.ts'
import { generate, resumePolishing } from './generate.ts'
import { isOutdated } from './outdated.ts'
import { clearSummaryPending, isRefusal, saveFailure } from './pending.ts'
import { isPolishing } from './polish.ts'
import { hasFinalSummary, isStored, readStoredSummary, updateStoredSummary } from './stored-summary.ts'
import { summaryReady } from './summary-events.ts'
import { discardThrowaway, isThrowaway } from './throwaway.ts'

/** After a recording has ended, the local service takes this long to write its last words. */
export const LAST_WORDS_MS = 4500

const NO_SUMMARY: FinalizeResult = { source: 'none', generated: false }
const UNCHANGED: FinalizeResult = { source: 'deepseek', generated: false }

const inFlightById = new Map<string, Promise<FinalizeResult>>()

/**
 * Writes the summary of a meeting if it is missing or outdated. With `force`, a new summary is written in any case, and
 * replaces even one by the user. A failure is not thrown but returned as a reason. Calls at the same time share one
 * run, except that a forced call always has its own.
 */
export function ensureSummary(id: string, { force = false } = {}): Promise<FinalizeResult> {
  const running = inFlightById.get(id)
  if (running && !force) return running
  const run = runAfter(running, id, force).finally(() => {
    if (inFlightById.get(id) === run) inFlightById.delete(id)
  })
  inFlightById.set(id, run)
  return run
}

export function isSummaryUnderWay(id: string): boolean {
  return inFlightById.has(id)
}

async function runAfter(
  earlier: Promise<unknown> | undefined,
  id: string,
  force: boolean,
): Promise<FinalizeResult> {
  if (earlier) await earlier.catch(() => {})
  const isReplaced = force && hasFinalSummary(id)
  const result = await writeIfNeeded(id, force)
  // A draft stays marked as waiting until its polished version has come, if necessary after the next start.
  if (result.source !== 'none' && !result.draft) clearSummaryPending(id)
  if (result.generated && !result.draft && !isReplaced) summaryReady.emit(id)
  else if (result.reason) saveFailure(id, result.reason)
  return result
}

async function writeIfNeeded(id: string, force: boolean): Promise<FinalizeResult> {
  const found = await getMeeting(id)
  if (!found) return meetingGone(id)
  if (found.finalizeSource === 'claude') return { source: 'claude', generated: false }
  if (stillRecording(found)) return NO_SUMMARY
  const meeting = await withLastWords(found)

  if (!force && !existsSync(summaryPath(meeting.folder)) && (await isThrowaway(meeting))) {
    if (await discardThrowaway(meeting)) return { ...meetingGone(id), discarded: true }
  }

  const stored = readStoredSummary(id)
  // The summary's file is damaged. What is shown is the copy on the meeting's page, and that may contain the user's own
  // words.
  if (!stored && !force && meeting.summary && meeting.finalizeSource === 'deepseek') return UNCHANGED
  if (stored && !force && !isOutdated(stored, meeting)) {
    if (!stored.draft || stored.userEdited) return UNCHANGED
    // The application was closed before the draft was polished.
    if (!isPolishing(id)) {
      await resumePolishing(meeting).catch((error) =>
        console.warn(`[finalize] draft upgrade failed ${id} ${errMsg(error)}`),
      )
    }
    return { ...UNCHANGED, draft: true }
  }
  return whileWriting(id, () =>
    writeSummary(meeting, { isWanted: force, isRecovering: force || stored !== null }),
  )
}

/**
 * Writes the summary. `isRecovering` means that there is a summary already, or that the user has asked for a new one.
 */
async function writeSummary(
  meeting: MeetingRecord,
  { isWanted, isRecovering }: { isWanted: boolean; isRecovering: boolean },
): Promise<FinalizeResult> {
  const { id } = meeting
  try {
    const written = await generate(meeting, isWanted)
    if (written) return { ...UNCHANGED, generated: true, ...(written === 'draft' && { draft: true }) }
  } catch (error) {
    return failed(id, error)
  }
  if (!isStored(id)) return meetingGone(id)
  // The present summary counts as new again, so that the next call doesn't try at once to improve it.
  if (isRecovering) updateStoredSummary(id, { generatedAt: new Date().toISOString() })
  const stored = readStoredSummary(id)
  if (!stored) return failed(id, new Error('no model answered with minutes'))
  return isRecovering || stored.userEdited ? UNCHANGED : NO_SUMMARY
}

function failed(id: string, error: unknown): FinalizeResult {
  if (!isStored(id)) return meetingGone(id)
  const message = errMsg(error)
  console.error(`ensureFinalize failed ${id} ${message}`)
  const reason = modelFailure(error)
  if (!isRefusal(reason) && reason !== 'auth') {
    const isLate = error instanceof Error && ['TimeoutError', 'AbortError'].includes(error.name)
    reportError('summary', isLate ? 'timeout' : 'failed', message)
  }
  return { ...NO_SUMMARY, reason }
}

/** The meeting has been deleted, possibly while its summary was being written. */
function meetingGone(id: string): FinalizeResult {
  clearSummaryPending(id)
  return NO_SUMMARY
}

async function withLastWords(meeting: MeetingRecord): Promise<MeetingRecord> {
  const sinceEnd = Date.now() - Date.parse(meeting.endedAt ?? '')
  if (!(sinceEnd >= 0 && sinceEnd < LAST_WORDS_MS)) return meeting
  await delay(LAST_WORDS_MS - sinceEnd)
  return (await getMeeting(meeting.id)) ?? meeting
}
