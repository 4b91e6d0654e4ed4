// The queue of work that the assistant does in the background and that must not be lost: it outlives a restart. Whoever
// has work posts it here; what is done about each kind is known above.

import { randomBytes } from 'node:crypto'
import { list, number, record } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { createHook } from '../foundation/hook.ts'
import { stateFile } from '../foundation/state-file.ts'
import {
  dueEvents,
  isKnown,
  type QueuedEvent,
  recover,
  settle,
  type WorkOutcome,
  type WorkQueue,
} from './work-queue-rules.ts'

/** There is new work in the queue. */
export const workPosted = createHook()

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

function asEvent(stored: unknown): QueuedEvent[] {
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

interface Posted {
  payload?: unknown
  /** It rests until then. */
  notBefore?: number
}

/**
 * Queues a piece of work, unless one of the same key waits or was done in the last week. Throws when it can't be stored.
 */
export function postEvent(kind: string, key: string, { payload, notBefore }: Posted = {}): void {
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
  workPosted.emit()
}

/** Takes what of a kind can be worked on now, oldest first. It has to be given back with `finishWork`. */
export function takeWork(kind: string): QueuedEvent[] {
  const queue = file.read()
  const batch = dueEvents(queue, kind, Date.now())
  if (batch.length === 0) return []
  for (const event of batch) event.status = 'running'
  file.write(queue)
  return batch
}

export function finishWork(batch: QueuedEvent[], outcome: WorkOutcome): void {
  const ids = batch.map(({ id }) => id)
  logGivenUp(file.change((queue) => settle(queue, ids, outcome, Date.now())))
}

/** Brings back what the last run of the application was working on. Nobody may be working yet. */
export function recoverWork(): void {
  const queue = file.read()
  if (queue.events.length === 0) return
  logGivenUp(recover(queue))
  file.write(queue)
  if (queue.events.length > 0)
    console.log(`[queue] ${queue.events.length} event(s) waiting from the last run`)
}

function logGivenUp(events: QueuedEvent[]): void {
  for (const { kind, attempts } of events) console.warn(`[queue] gave up on ${kind} after ${attempts} tries`)
}
