// The one way to a meeting's minutes. Whoever thinks that some may be missing asks here, as often as they like: a run
// looks at the meeting and decides whether there is anything to do.

import { existsSync } from 'node:fs'
import type { FinalizeResult, MeetingRecord } from '../../shared/contract/meetings.ts'
import { modelFailure } from '../../shared/model-failure.ts'
import { errMsg } from '../../shared/text.ts'
import { delay } from '../foundation/delay.ts'
import { reportError } from '../gateway/error-reports.ts'
import { getMeeting, stillRecording } from '../meetings/meeting-store.ts'
import { minutesPath } from '../meetings/summary/minutes-file.ts'
import { whileWriting } from './being-written.ts'
import { generate, upgradeDraft } from './generate.ts'
import { isOutdated } from './outdated.ts'
import { clearSummaryPending, isRefusal, saveFailure } from './pending.ts'
import { isPolishing } from './polish.ts'
import { isStored, patchSidecar, readSidecarRaw } from './stored-minutes.ts'
import { summaryReady } from './summary-events.ts'
import { discardThrowaway, isThrowaway } from './throwaway.ts'

/** The service still writes the last words when a recording has ended. */
const TRANSCRIPT_FLUSH_MS = 4500

const NOTHING: FinalizeResult = { source: 'none', generated: false }
const AS_THEY_ARE: FinalizeResult = { source: 'deepseek', generated: false }

const inFlightById = new Map<string, Promise<FinalizeResult>>()

/**
 * Has minutes written where they are missing; `force` writes them again, in the place of the user's own too. A failure
 * is a result with its reason. Callers at the same time share one run, except that a forced one has its own.
 */
export function ensureFinalize(id: string, { force = false } = {}): Promise<FinalizeResult> {
  const running = inFlightById.get(id)
  if (running && !force) return running
  const run = runAfter(running, id, force).finally(() => {
    if (inFlightById.get(id) === run) inFlightById.delete(id)
  })
  inFlightById.set(id, run)
  return run
}

export function isFinalizeInFlight(id: string): boolean {
  return inFlightById.has(id)
}

async function runAfter(
  earlier: Promise<unknown> | undefined,
  id: string,
  force: boolean,
): Promise<FinalizeResult> {
  if (earlier) await earlier.catch(() => {})
  const result = await runFinalize(id, force)
  // A draft still waits for what makes it final, if need be until the next start.
  if (result.source !== 'none' && !result.draft) clearSummaryPending(id)
  if (result.generated && !result.draft && !force) summaryReady.emit(id)
  else if (result.reason) saveFailure(id, result.reason)
  return result
}

async function runFinalize(id: string, force: boolean): Promise<FinalizeResult> {
  const found = await getMeeting(id)
  if (!found) return gone(id)
  if (found.finalizeSource === 'claude') return { source: 'claude', generated: false }
  if (stillRecording(found)) return NOTHING
  const meeting = await withLastWords(found)

  if (!force && !existsSync(minutesPath(meeting.folder)) && (await isThrowaway(meeting))) {
    if (await discardThrowaway(meeting)) return { ...gone(id), discarded: true }
  }

  const minutes = readSidecarRaw(id)
  // Their file is damaged, and the copy on the meeting's page may be the user's own words.
  if (!minutes && !force && meeting.summary && meeting.finalizeSource === 'deepseek') return AS_THEY_ARE
  if (minutes && !force && !isOutdated(minutes, meeting)) {
    if (!minutes.draft || minutes.userEdited) return AS_THEY_ARE
    // As when the application was quit before the draft was polished.
    if (!isPolishing(id)) {
      await upgradeDraft(meeting).catch((error) =>
        console.warn(`[finalize] draft upgrade failed ${id} ${errMsg(error)}`),
      )
    }
    return { ...AS_THEY_ARE, draft: true }
  }
  return whileWriting(id, () =>
    writeMinutes(meeting, { isWanted: force, isRecovering: force || minutes !== null }),
  )
}

/** A run that is recovering wants something better than what is there. */
async function writeMinutes(
  meeting: MeetingRecord,
  { isWanted, isRecovering }: { isWanted: boolean; isRecovering: boolean },
): Promise<FinalizeResult> {
  const { id } = meeting
  try {
    const written = await generate(meeting, isWanted)
    if (written) return { ...AS_THEY_ARE, generated: true, ...(written === 'draft' && { draft: true }) }
  } catch (error) {
    return failed(id, errMsg(error))
  }
  if (!isStored(id)) return gone(id)
  // What could not be improved now is not tried again at once.
  if (isRecovering) patchSidecar(id, { generatedAt: new Date().toISOString() })
  const minutes = readSidecarRaw(id)
  if (!minutes) return failed(id, 'no model answered with minutes')
  return isRecovering || minutes.userEdited ? AS_THEY_ARE : NOTHING
}

function failed(id: string, message: string): FinalizeResult {
  if (!isStored(id)) return gone(id)
  console.error(`ensureFinalize failed ${id} ${message}`)
  const reason = modelFailure(message)
  if (!isRefusal(reason) && reason !== 'auth') {
    reportError('summary', /abort|timeout/i.test(message) ? 'timeout' : 'failed', message)
  }
  return { ...NOTHING, reason }
}

/** The meeting was deleted, possibly while its minutes were being written. */
function gone(id: string): FinalizeResult {
  clearSummaryPending(id)
  return NOTHING
}

async function withLastWords(meeting: MeetingRecord): Promise<MeetingRecord> {
  const sinceEnd = Date.now() - Date.parse(meeting.endedAt ?? '')
  if (!(sinceEnd >= 0 && sinceEnd < TRANSCRIPT_FLUSH_MS)) return meeting
  await delay(TRANSCRIPT_FLUSH_MS - sinceEnd)
  return (await getMeeting(meeting.id)) ?? meeting
}
