// Hands out the work that waits in the queue. No kind of it waits for another: a search may take many minutes, and what the
// user has approved is to come as soon as the assistant is free.

import { errMsg } from '../../shared/text.ts'
import { record, text, texts } from '../../shared/untrusted.ts'
import { mineMeetingById } from '../followups/finding/mine-meeting.ts'
import { catchUpMeetings } from '../followups/finding/missed-meetings.ts'
import { delay } from '../foundation/delay.ts'
import { mayBeginUnasked } from '../foundation/running-work.ts'
import { isOnlineQuick } from '../gateway/online.ts'
import { rememberClip } from '../phone/clip-memory.ts'
import { finishWork, recoverWork, takeWork } from '../tasks/work-queue.ts'
import { type QueuedEvent, retryDelay, type WorkOutcome } from '../tasks/work-queue-rules.ts'
import { runApprovedActions } from '../turns/background/approved-actions.ts'

const MINUTE_MS = 60_000
const LONGEST_WORK_MS = 20 * MINUTE_MS
const SEARCH_AGAIN_MS = 10 * MINUTE_MS

type Handler = (events: QueuedEvent[]) => Promise<WorkOutcome>

/** Who does each kind of work. */
const HANDLERS: Record<string, Handler> = {
  'approval-answer': carryOutApproved,
  'clip-saved': rememberSaved,
  'meeting-finalized': findFollowUps,
}

/** Each of these is settled by itself: what a model refuses costs the others nothing. */
const ONE_BY_ONE = ['clip-saved', 'meeting-finalized']

function carryOutApproved(events: QueuedEvent[]): Promise<WorkOutcome> {
  const ids = events.flatMap(({ payload }) => texts(record(payload).ids))
  return runApprovedActions([...new Set(ids)])
}

async function rememberSaved([clip]: QueuedEvent[]): Promise<WorkOutcome> {
  if (!isOnlineQuick()) return 'busy'
  await rememberClip(clip!.payload)
  return 'done'
}

async function findFollowUps([meeting]: QueuedEvent[]): Promise<WorkOutcome> {
  if (!isOnlineQuick()) return 'busy'
  const found = await mineMeetingById(text(record(meeting!.payload).id))
  return found === 'retry' ? { retryInMs: SEARCH_AGAIN_MS } : 'done'
}

/** Until the work that the last run left has been brought back, none may be begun. */
let isStarted = false
/** The kinds that may have work, and those that are worked on. */
const wanted = new Set<string>()
const underWay = new Set<string>()

export function startPump(): void {
  try {
    recoverWork()
  } catch (error) {
    console.error(`[queue] interrupted work waits for the next start: ${errMsg(error)}`)
  }
  isStarted = true
  setInterval(lookAgain, MINUTE_MS).unref()
  void pump()
}

/** For what waits for its time or for the network, and for meetings that the queue has given up or never knew. */
function lookAgain(): void {
  void pump()
  if (isOnlineQuick()) void catchUpMeetings()
}

/** Works on all that can be done now. What is posted meanwhile gets its turn at once. */
export async function pump(): Promise<void> {
  if (!isStarted) return
  await Promise.all(Object.entries(HANDLERS).map(([kind, handler]) => workOff(kind, handler)))
}

async function workOff(kind: string, handler: Handler): Promise<void> {
  wanted.add(kind)
  if (underWay.has(kind)) return
  underWay.add(kind)
  while (mayBeginUnasked() && wanted.delete(kind)) {
    await work(kind, handler).catch((error) => console.error(`[queue] ${kind} waits: ${errMsg(error)}`))
  }
  underWay.delete(kind)
}

/** Fails when the queue can't be stored, and then nothing was begun that a restart would forget. */
async function work(kind: string, handler: Handler): Promise<void> {
  const events = takeWork(kind)
  if (events.length === 0) return
  const batches = ONE_BY_ONE.includes(kind) ? events.map((event) => [event]) : [events]
  for (const batch of batches) finishWork(batch, await outcomeOf(kind, handler, batch))
}

async function outcomeOf(kind: string, handler: Handler, events: QueuedEvent[]): Promise<WorkOutcome> {
  try {
    const outcome = await Promise.race([handler(events), delay(LONGEST_WORK_MS)])
    if (outcome) return outcome
    throw new Error('no answer in 20 min')
  } catch (error) {
    console.error(`[queue] ${kind} failed: ${errMsg(error)}`)
    return { retryInMs: retryDelay(Math.max(...events.map(({ attempts }) => attempts))) }
  }
}
