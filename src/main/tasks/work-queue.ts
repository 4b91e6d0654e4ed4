// The queue of background work that must not be lost. It is stored in a file, so that it survives a restart.
// `heartbeat/queue-runner.ts` takes the work out and does it.

import { randomBytes } from 'node:crypto'
import { list, number, record } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { createHook } from '../foundation/hook.ts'
import { stateFile } from '../foundation/state-file.ts'
import {
  applyOutcome,
  dueWork,
  isKnown,
  type QueuedWork,
  requeueInterrupted,
  type WorkOutcome,
  type WorkQueue,
} from './work-queue-rules.ts'

/** Tells that there is new work in the queue. */
export const workQueued = createHook()

const file = stateFile<WorkQueue>(
  () => dataPath('bot', 'inbox.json'),
  ({ events, done }) => ({
    v: 1,
    events: list(events).flatMap(asEvent),
    done: list(done).flatMap((stored) => {
      const { key, at } = record(stored)
      return typeof key === 'string' && typeof at === 'number' ? [{ key, at }] : []
    }),
  }),
)

function asEvent(stored: unknown): QueuedWork[] {
  const event = record(stored)
  const { id, kind, key } = event
  if (typeof id !== 'string' || typeof kind !== 'string' || typeof key !== 'string') return []
  return [
    {
      id,
      kind,
      key,
      at: number(event.at),
      payload: event.payload,
      durable: true,
      status: event.status === 'running' ? 'running' : 'pending',
      attempts: number(event.attempts),
      notBefore: number(event.notBefore) || undefined,
    },
  ]
}

interface WorkOptions {
  payload?: unknown
  /** The work isn't tried before this time. */
  notBefore?: number
}

/**
 * Adds work to the queue, unless work with the same key waits or was done in the last week. Throws when it can't be
 * stored.
 */
export function queueWork(kind: string, key: string, { payload, notBefore }: WorkOptions = {}): void {
  const now = Date.now()
  const queue = file.read()
  if (isKnown(queue, key, now)) return
  const id = randomBytes(6).toString('hex')
  queue.events.push({
    id,
    kind,
    key,
    at: now,
    payload,
    durable: true,
    status: 'pending',
    attempts: 0,
    notBefore,
  })
  file.write(queue)
  workQueued.emit()
}

/** To be called when that was deleted for which work with this key was queued. */
export function forgetWork(key: string): void {
  const isOther = (work: { key: string }) => work.key !== key
  const { events, done } = file.read()
  if ([...events, ...done].every(isOther)) return
  file.write({ v: 1, events: events.filter(isOther), done: done.filter(isOther) })
}

/**
 * Takes all work of one kind that can be done now, the oldest first. The caller must report the result with
 * `finishWork`.
 */
export function takeWork(kind: string): QueuedWork[] {
  const queue = file.read()
  const batch = dueWork(queue, kind, Date.now())
  if (batch.length === 0) return []
  for (const event of batch) event.status = 'running'
  file.write(queue)
  return batch
}

export function finishWork(batch: QueuedWork[], outcome: WorkOutcome): void {
  const ids = batch.map(({ id }) => id)
  logGivenUp(file.change((queue) => applyOutcome(queue, ids, outcome, Date.now())))
}

/** Puts work back into the queue that was interrupted when Ombrel last ended. Must be called before any work begins. */
export function recoverWork(): void {
  const queue = file.read()
  if (queue.events.length === 0) return
  logGivenUp(requeueInterrupted(queue))
  file.write(queue)
  if (queue.events.length > 0)
    console.log(`[queue] ${queue.events.length} event(s) waiting from the last run`)
}

function logGivenUp(events: QueuedWork[]): void {
  for (const { kind, attempts } of events) console.warn(`[queue] gave up on ${kind} after ${attempts} tries`)
}
