// The rules of the queue of background work: which work is accepted, how often it is tried and when it is given up.

const MAX_ATTEMPTS = 5
const MINUTE_MS = 60_000
const RETRY_MINUTES = [1, 5, 15, 60]
const DONE_KEPT_MS = 7 * 24 * 60 * MINUTE_MS

export interface QueuedWork {
  id: string
  kind: string
  /** Identifies the work. While it waits, and for a week after it was done, the same key isn't accepted again. */
  key: string
  at: number
  payload?: unknown
  /** Always true. Nothing uses this field, but it is part of the file's format. */
  durable: true
  /** Work that is still "running" when Ombrel starts was interrupted by the end of the last run. */
  status: 'pending' | 'running'
  /** How many tries have failed. */
  attempts: number
  /** The work isn't tried before this time. */
  notBefore?: number
}

export interface WorkQueue {
  v: 1
  events: QueuedWork[]
  /** The work of the last days that was done, the oldest first. */
  done: { key: string; at: number }[]
}

/** The result of a try. "busy" means that the work wasn't possible now, which doesn't count as a failure. */
export type WorkOutcome = 'done' | 'busy' | { retryInMs: number }

export function isKnown({ events, done }: WorkQueue, key: string, now: number): boolean {
  return [...events, ...done.filter((it) => isRecent(it, now))].some((known) => known.key === key)
}

const isRecent = ({ at }: { at: number }, now: number) => now - at < DONE_KEPT_MS

/** Returns the work of one kind that can be done now, the oldest first. */
export function dueWork({ events }: WorkQueue, kind: string, now: number): QueuedWork[] {
  return events
    .filter((event) => event.kind === kind && event.status === 'pending' && (event.notBefore ?? 0) <= now)
    .sort((a, b) => a.at - b.at)
}

/** Updates the queue after a try, and returns the work that is given up because it has failed too often. */
export function applyOutcome(
  queue: WorkQueue,
  ids: string[],
  outcome: WorkOutcome,
  now: number,
): QueuedWork[] {
  const settled = queue.events.filter(({ id }) => ids.includes(id))
  if (outcome === 'done') {
    queue.events = queue.events.filter((event) => !settled.includes(event))
    queue.done = [
      ...queue.done.filter((it) => isRecent(it, now)),
      ...settled.map(({ key }) => ({ key, at: now })),
    ]
    return []
  }
  for (const event of settled) event.status = 'pending'
  if (outcome === 'busy') return []
  for (const event of settled) event.notBefore = now + Math.max(0, outcome.retryInMs)
  return countFailure(queue, settled)
}

/**
 * Puts work back into the queue that was interrupted when Ombrel ended. This counts as a failure. Returns the work that
 * is given up because it has failed too often.
 */
export function requeueInterrupted(queue: WorkQueue): QueuedWork[] {
  const interrupted = queue.events.filter(({ status }) => status === 'running')
  for (const event of interrupted) event.status = 'pending'
  return countFailure(queue, interrupted)
}

function countFailure(queue: WorkQueue, failed: QueuedWork[]): QueuedWork[] {
  for (const event of failed) event.attempts++
  const givenUp = failed.filter(({ attempts }) => attempts >= MAX_ATTEMPTS)
  queue.events = queue.events.filter((event) => !givenUp.includes(event))
  return givenUp
}

/** Returns how long to wait after a failure when the failure itself doesn't say so. */
export function retryDelay(attempts: number): number {
  return RETRY_MINUTES[Math.min(attempts, RETRY_MINUTES.length - 1)]! * MINUTE_MS
}
