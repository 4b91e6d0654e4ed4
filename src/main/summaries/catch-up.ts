// Finishes what earlier runs of the application left undone: summaries that were never written, and summaries that came
// out too short.

import type { MeetingListItem, MeetingRecord } from '../../shared/contract/meetings.ts'
import { isLive } from '../../shared/meetings/meeting-status.ts'
import type { ModelFailure } from '../../shared/model-failure.ts'
import { errMsg } from '../../shared/text.ts'
import { trimmed } from '../../shared/untrusted.ts'
import { mayBeginUnasked } from '../foundation/running-work.ts'
import { getMeeting, listMeetings, stillRecording } from '../meetings/meeting-store.ts'
import { isRecordedElsewhere } from '../meetings/recorded-here.ts'
import type { StoredSummary } from '../meetings/summary/summary-file.ts'
import { isListed } from '../service/active-session.ts'
import { copySummaryToPage } from './afterwards/summary-on-page.ts'
import { whileWriting } from './being-written.ts'
import { ensureSummary, isSummaryUnderWay } from './ensure-summary.ts'
import { isTooShort, rewrittenSummary } from './generate.ts'
import { forgetSummariesBefore, isGivenUp, isHeldBack, markSummaryPending, readPending } from './pending.ts'
import { transcriptForModel } from './prompt/model-transcript.ts'
import { readStoredSummary, writeStoredSummary } from './stored-summary.ts'
import { missingSections } from './summary-length.ts'

/**
 * Writes the summaries of the meetings that still wait for one, the oldest first and one at a time. Meetings that have
 * waited too long are left out.
 */
export async function resumePendingSummaries(): Promise<void> {
  await markUnfinished().catch((error) =>
    console.warn(`[finalize] not all meetings looked at: ${errMsg(error)}`),
  )
  const oldestFirst = Object.entries(readPending()).sort(([, one], [, other]) => one.since - other.since)
  for (const [id, entry] of oldestFirst) {
    // Whoever signs in may be about to see another account's data. The next start then goes on.
    if (!mayBeginUnasked()) return
    if (isHeldBack(entry) || isGivenUp(entry)) continue
    try {
      const { reason } = await ensureSummary(id)
      // The other meetings would fail for the same reason, and the user would be told about each of them.
      if (reason && !FAILURES_OF_ONE_MEETING.includes(reason)) return
    } catch (error) {
      console.warn(`[finalize] ${id}: ${errMsg(error)}`)
    }
  }
}

/** Failures that may concern one meeting alone: a long one, for example, may be too much for a slow connection. */
const FAILURES_OF_ONE_MEETING: readonly ModelFailure[] = ['error', 'network']

const CHECKED_FOR_UNFINISHED = 200
const RECENT_MS = 14 * 24 * 3_600_000

/** Whether a meeting that has a transcript has no summary yet, or only a draft. */
export function lacksSummary({ hasTranscript, summaryState }: MeetingListItem): boolean {
  return hasTranscript && (summaryState === 'none' || summaryState === 'draft')
}

/** After this time, it is certain whether a meeting is being recorded whose record says so. */
const RECORD_SETTLES_MS = 4 * 60_000
let nextLook: NodeJS.Timeout | undefined

/**
 * Marks meetings that ended while Ombrel was closed, and those of which a quit has left only a draft, as waiting for
 * their summary. A meeting that broke off a moment ago may still look as if it were running, so it is looked at again.
 */
async function markUnfinished(): Promise<void> {
  const pending = readPending()
  const meetings = await listMeetings(CHECKED_FOR_UNFINISHED)
  if (meetings.some(mayHaveBrokenOff)) {
    // While the local service is away, each look leads to the next one, and other calls must not add more of them.
    clearTimeout(nextLook)
    nextLook = setTimeout(resumePendingSummaries, RECORD_SETTLES_MS).unref()
  }
  for (const meeting of meetings) {
    const { id, startedAt, endedAt = startedAt } = meeting
    const isRecent = Date.now() - Date.parse(endedAt) < RECENT_MS
    if (lacksSummary(meeting) && isRecent && !(id in pending) && !stillRecording(meeting))
      markSummaryPending(id)
  }
  forgetSummariesBefore(Date.now() - 2 * RECENT_MS)
}

function mayHaveBrokenOff(meeting: MeetingListItem): boolean {
  return isLive(meeting) && !isListed(meeting.id) && !isRecordedElsewhere(meeting.folder)
}

/**
 * From this time on, summaries had a length budget for each hour, which could leave short meetings with a bare recap.
 * Summaries with a `lengthRule` were written after that was fixed.
 */
const SHORT_SUMMARY_FROM = Date.parse('2026-11-30T00:00+08:00')
const FIRST_DAY = '2026-11-29'
const CHECKED_MEETINGS = 500

/** Writes the summaries again that lack their sections because of that budget, each only once. */
export async function rewriteShortSummaries(): Promise<void> {
  for (const { id, mode } of await listMeetings(CHECKED_MEETINGS)) {
    if (id.slice(0, FIRST_DAY.length) < FIRST_DAY || mode === 'ios' || isSummaryUnderWay(id)) continue
    const stored = readStoredSummary(id)
    if (!stored || !isFromShortBudget(stored)) continue
    const meeting = await getMeeting(id)
    if (!meeting || meeting.finalizeSource === 'claude' || stillRecording(meeting)) continue
    if (isTooShort(meeting)) continue
    if (!missingSections(String(stored.summary), `TRANSCRIPT:\n${transcriptForModel(meeting)}`)) continue

    console.log(
      `[finalize] ${id}: summary has no sections (short-meeting budget) — rewriting the summary once`,
    )
    try {
      await whileWriting(id, () => rewriteSummary(meeting, stored))
    } catch (error) {
      const why = errMsg(error)
      console.warn(`[finalize] short-summary rewrite stopped (${why}); next launch tries again`)
      return
    }
  }
}

function isFromShortBudget(stored: StoredSummary): boolean {
  const { userEdited, tooShort, draft, lengthRule, source, summary, generatedAt } = stored
  if (userEdited || tooShort || draft || lengthRule || source !== 'deepseek') return false
  return trimmed(summary) !== '' && Date.parse(String(generatedAt)) >= SHORT_SUMMARY_FROM
}

/**
 * Replaces the text of the summary and leaves its lists alone. Does nothing when somebody has changed the summary while
 * the model was working.
 */
async function rewriteSummary(meeting: MeetingRecord, before: StoredSummary): Promise<void> {
  const { id } = meeting
  const summary = await rewrittenSummary(meeting)
  const stored = readStoredSummary(id)
  if (!stored || stored.userEdited || stored.draft) return
  if (stored.generatedAt !== before.generatedAt || stored.renamedAt !== before.renamedAt) {
    console.log(`[finalize] ${id}: summary changed during the rewrite — leaving it`)
    return
  }
  const tried = { lengthRule: 'total', summaryRewriteTriedAt: new Date().toISOString() }
  const rewritten = { ...stored, ...(summary && { summary }), ...tried }
  if (!writeStoredSummary(id, rewritten)) return
  if (!summary) {
    console.log(`[finalize] ${id}: rewrite still came back as the recap — not trying again`)
    return
  }
  void copySummaryToPage(id, rewritten)
  console.log(`[finalize] ${id}: summary rewritten (summary only)`)
}
