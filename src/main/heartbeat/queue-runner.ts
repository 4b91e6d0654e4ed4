// Takes background work out of the queue (`tasks/work-queue.ts`) and has it done. Each kind of work has its own line:
// finding follow-ups may take many minutes, and an action that the user has approved must not wait for that.

import { desktop } from '../../platform/desktop.ts'
import { inTime } from '../../shared/in-time.ts'
import { errMsg } from '../../shared/text.ts'
import { number, record, text, texts } from '../../shared/untrusted.ts'
import { tellDeleted } from '../dictation/dictation-history.ts'
import { searchMissedMeetings } from '../followups/finding/missed-meetings.ts'
import { searchStoredMeeting } from '../followups/finding/search-meeting.ts'
import { searchMail } from '../followups/mail/search-mail.ts'
import { isWithin } from '../foundation/is-within.ts'
import { isUserBusy, mayBeginUnasked } from '../foundation/running-work.ts'
import { isOnlineQuick } from '../gateway/online.ts'
import { rememberClip } from '../phone/clip-memory.ts'
import { isSignedOut } from '../service/local-service.ts'
import { resumePendingSummaries } from '../summaries/catch-up.ts'
import { finishWork, recoverWork, takeWork } from '../tasks/work-queue.ts'
import { type QueuedWork, retryDelay, type WorkOutcome } from '../tasks/work-queue-rules.ts'
import { runApprovedActions } from '../turns/approvals/approved-actions.ts'

const MINUTE_MS = 60_000
const LONGEST_WORK_MS = 20 * MINUTE_MS
const SEARCH_AGAIN_MS = 10 * MINUTE_MS
const SUMMARIES_AGAIN_MS = 30 * MINUTE_MS

type Handler = (events: QueuedWork[]) => Promise<WorkOutcome>

/** The function that does each kind of work. */
const HANDLERS: Record<string, Handler> = {
  'approval-answer': carryOutApproved,
  'clip-saved': rememberSaved,
  'dictation-deleted': tellOfDeleted,
  'meeting-finalized': findFollowUps,
}

/** Work of these kinds is done one event at a time, so that one that fails doesn't hold back the others. */
const ONE_BY_ONE = ['clip-saved', 'meeting-finalized']

function carryOutApproved(events: QueuedWork[]): Promise<WorkOutcome> {
  const ids = events.flatMap(({ payload }) => texts(record(payload).ids))
  const typedAt = events.map(({ payload }) => number(record(payload).typedAt)).filter(Boolean)
  return runApprovedActions([...new Set(ids)], typedAt.at(-1))
}

// Without a network or an account, no model answers. Work that needs one then waits, or it would soon be given up.

async function rememberSaved([clip]: QueuedWork[]): Promise<WorkOutcome> {
  if (!isOnlineQuick() || (await isSignedOut())) return 'busy'
  await rememberClip(clip!.payload)
  return 'done'
}

async function tellOfDeleted(dictations: QueuedWork[]): Promise<WorkOutcome> {
  for (const { payload } of dictations) tellDeleted(payload)
  return 'done'
}

async function findFollowUps([meeting]: QueuedWork[]): Promise<WorkOutcome> {
  if (!isOnlineQuick()) return 'busy'
  const found = await searchStoredMeeting(text(record(meeting!.payload).id))
  if (found !== 'retry') return 'done'
  return (await isSignedOut()) ? 'busy' : { retryInMs: SEARCH_AGAIN_MS }
}

/** No work begins before `startQueueRunner` has recovered what the last run of the application left unfinished. */
let isStarted = false
/** The kinds of which work may be waiting. */
const wanted = new Set<string>()
/** The kinds that are being worked on now. */
const underWay = new Set<string>()

export function startQueueRunner(): void {
  try {
    recoverWork()
  } catch (error) {
    console.error(`[queue] interrupted work waits for the next start: ${errMsg(error)}`)
  }
  isStarted = true
  // The start of the application tries them itself.
  summariesTriedAt = Date.now()
  desktop.on('resume', () => {
    summariesTriedAt = 0
  })
  setInterval(checkAgain, MINUTE_MS).unref()
  void runQueue()
}

/** When the summaries that are missing were last tried. 0 if the computer was offline or asleep since then, which may have cut them off. */
let summariesTriedAt = 0

/**
 * Finds work whose time has come or that waited for the network, summaries that are missing, meetings that are missing in the
 * queue, and new mail.
 */
function checkAgain(): void {
  void runQueue()
  if (!isOnlineQuick()) {
    summariesTriedAt = 0
    return
  }
  if (mayBeginUnasked() && !isWithin(SUMMARIES_AGAIN_MS, summariesTriedAt)) {
    summariesTriedAt = Date.now()
    void resumePendingSummaries()
  }
  void searchMissedMeetings()
  if (!isUserBusy() && mayBeginUnasked()) void searchMail()
}

/** Does all the work that can be done now, including what is queued meanwhile. */
export async function runQueue(): Promise<void> {
  if (!isStarted) return
  await Promise.all(Object.entries(HANDLERS).map(([kind, handler]) => workThroughQueue(kind, handler)))
}

async function workThroughQueue(kind: string, handler: Handler): Promise<void> {
  wanted.add(kind)
  if (underWay.has(kind)) return
  underWay.add(kind)
  while (mayBeginUnasked() && wanted.delete(kind)) {
    await workOnWaiting(kind, handler).catch((error) =>
      console.error(`[queue] ${kind} waits: ${errMsg(error)}`),
    )
  }
  underWay.delete(kind)
}

/** Throws before anything has begun when the queue can't be stored: after a restart, nobody would know of the work. */
async function workOnWaiting(kind: string, handler: Handler): Promise<void> {
  const events = takeWork(kind)
  if (events.length === 0) return
  const batches = ONE_BY_ONE.includes(kind) ? events.map((event) => [event]) : [events]
  for (const batch of batches) finishWork(batch, await outcomeOf(kind, handler, batch))
}

/**
 * Work that took too long and is still being done, by the ids of its events. The next try waits for it, since a second
 * run beside it could do everything twice.
 */
const slowRuns = new Map<string, Promise<WorkOutcome>>()

async function outcomeOf(kind: string, handler: Handler, events: QueuedWork[]): Promise<WorkOutcome> {
  const ids = events.map(({ id }) => id).join()
  try {
    const run = slowRuns.get(ids) ?? handler(events)
    slowRuns.delete(ids)
    const outcome = await inTime(LONGEST_WORK_MS, run)
    if (outcome) return outcome
    slowRuns.set(ids, run)
    throw new Error('no answer in 20 min')
  } catch (error) {
    console.error(`[queue] ${kind} failed: ${errMsg(error)}`)
    return { retryInMs: retryDelay(Math.max(...events.map(({ attempts }) => attempts))) }
  }
}
