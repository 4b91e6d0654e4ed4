// What earlier runs of the application left undone: meetings that still wait for their minutes, and summaries that came
// out too short.

import type { MeetingRecord } from '../../shared/contract/meetings.ts'
import type { ModelFailure } from '../../shared/model-failure.ts'
import { errMsg } from '../../shared/text.ts'
import { trimmed } from '../../shared/untrusted.ts'
import { getMeeting, listMeetings, stillRecording } from '../meetings/meeting-store.ts'
import type { StoredMinutes } from '../meetings/summary/minutes-file.ts'
import { mirrorSummaryToSnapshot } from './afterwards/snapshot-mirror.ts'
import { whileWriting } from './being-written.ts'
import { ensureFinalize, isFinalizeInFlight } from './finalize.ts'
import { isTooShort, rewrittenSummary } from './generate.ts'
import { forgetSummariesBefore, isGivenUp, isHeldBack, markSummaryPending, readPending } from './pending.ts'
import { transcriptForModel } from './prompt/model-transcript.ts'
import { readSidecarRaw, writeSidecar } from './stored-minutes.ts'
import { missingSections } from './summary-length.ts'

/** Tries the waiting meetings again, the oldest first and one at a time, but not those that waited too long. */
export async function resumePendingSummaries(): Promise<void> {
  await markUnfinished().catch((error) =>
    console.warn(`[finalize] not all meetings looked at: ${errMsg(error)}`),
  )
  const oldestFirst = Object.entries(readPending()).sort(([, one], [, other]) => one.since - other.since)
  for (const [id, entry] of oldestFirst) {
    if (isHeldBack(entry) || isGivenUp(entry)) continue
    try {
      const { reason } = await ensureFinalize(id)
      // The others would fare no better, and the user would hear of each of them.
      if (reason && !OF_ONE_MEETING.includes(reason)) return
    } catch (error) {
      console.warn(`[finalize] ${id}: ${errMsg(error)}`)
    }
  }
}

/** A long meeting may be too much for a slow connection. */
const OF_ONE_MEETING: readonly ModelFailure[] = ['error', 'network']

const LOOKED_AT = 200
const RECENT_MS = 14 * 24 * 3_600_000

/** Adds the meetings that ended while Ombrel was closed, and drafts that a quit has left behind. */
async function markUnfinished(): Promise<void> {
  const pending = readPending()
  for (const meeting of await listMeetings(LOOKED_AT)) {
    const { id, startedAt, endedAt = startedAt, hasTranscript, summaryState } = meeting
    const isUnfinished = hasTranscript && (summaryState === 'none' || summaryState === 'draft')
    const isRecent = Date.now() - Date.parse(endedAt) < RECENT_MS
    if (isUnfinished && isRecent && !(id in pending) && !stillRecording(meeting)) markSummaryPending(id)
  }
  forgetSummariesBefore(Date.now() - 2 * RECENT_MS)
}

/** From then on, until minutes carried their length rule, a budget per hour could leave short meetings a bare recap. */
const SHORT_SUMMARY_FROM = Date.parse('2026-11-30T00:00+08:00')
const FIRST_DAY = '2026-11-29'
const CHECKED_MEETINGS = 500

/** Rewrites, once each, the summaries that lack their sections. */
export async function healShortSummaries(): Promise<void> {
  for (const { id, mode } of await listMeetings(CHECKED_MEETINGS)) {
    if (id.slice(0, FIRST_DAY.length) < FIRST_DAY || mode === 'ios' || isFinalizeInFlight(id)) continue
    const minutes = readSidecarRaw(id)
    if (!minutes || !isFromShortBudget(minutes)) continue
    const meeting = await getMeeting(id)
    if (!meeting || meeting.finalizeSource === 'claude' || stillRecording(meeting)) continue
    if (isTooShort(meeting)) continue
    if (!missingSections(String(minutes.summary), `TRANSCRIPT:\n${transcriptForModel(meeting)}`)) continue

    console.log(
      `[finalize] ${id}: summary has no sections (short-meeting budget) — rewriting the summary once`,
    )
    try {
      await whileWriting(id, () => rewriteSummary(meeting, minutes))
    } catch (error) {
      const why = errMsg(error)
      console.warn(`[finalize] short-summary rewrite stopped (${why}); next launch tries again`)
      return
    }
  }
}

function isFromShortBudget(minutes: StoredMinutes): boolean {
  const { userEdited, tooShort, draft, lengthRule, source, summary, generatedAt } = minutes
  if (userEdited || tooShort || draft || lengthRule || source !== 'deepseek') return false
  return trimmed(summary) !== '' && Date.parse(String(generatedAt)) >= SHORT_SUMMARY_FROM
}

/** Changes the summary and nothing else, and only when nobody has changed the minutes while the model worked. */
async function rewriteSummary(meeting: MeetingRecord, before: StoredMinutes): Promise<void> {
  const { id } = meeting
  const summary = await rewrittenSummary(meeting)
  const minutes = readSidecarRaw(id)
  if (!minutes || minutes.userEdited || minutes.draft) return
  if (minutes.generatedAt !== before.generatedAt || minutes.renamedAt !== before.renamedAt) {
    console.log(`[finalize] ${id}: summary changed during the rewrite — leaving it`)
    return
  }
  const tried = { lengthRule: 'total', summaryRewriteTriedAt: new Date().toISOString() }
  const rewritten = { ...minutes, ...(summary && { summary }), ...tried }
  if (!writeSidecar(id, rewritten)) return
  if (!summary) {
    console.log(`[finalize] ${id}: rewrite still came back as the recap — not trying again`)
    return
  }
  void mirrorSummaryToSnapshot(id, rewritten)
  console.log(`[finalize] ${id}: summary rewritten (summary only)`)
}
