// The rules of the queue of background work: what is taken into it, how often it is tried, and when it is over.

const MAX_ATTEMPTS = 5
const MINUTE_MS = 60_000
const RETRY_MINUTES = [1, 5, 15, 60]
const DONE_KEPT_MS = 7 * 24 * 60 * MINUTE_MS

export interface QueuedEvent {
  id: string
  kind: string
  /** Names the piece of work: one that waits or was done in the last days isn't taken a second time. */
  key: string
  at: number
  payload?: unknown
  /** Files have always said so of every event in them. */
  durable: true
  /** "running" in a file that nobody works on: the application ended in the middle of it. */
  status: 'pending' | 'running'
  /** Failed tries. */
  attempts: number
  notBefore?: number
}

export interface WorkQueue {
  v: 1
  events: QueuedEvent[]
  /** What was done, oldest first. */
  done: { key: string; at: number }[]
}

/** What became of work: done, or not possible now, which is no failure, or failed and to be tried again. */
export type WorkOutcome = 'done' | 'busy' | { retryInMs: number }

export function isKnown({ events, done }: WorkQueue, key: string, now: number): boolean {
  return [...events, ...done.filter((it) => isRecent(it, now))].some((known) => known.key === key)
}

const isRecent = ({ at }: { at: number }, now: number) => now - at < DONE_KEPT_MS

/** What of a kind can be worked on now, oldest first. */
export function dueEvents({ events }: WorkQueue, kind: string, now: number): QueuedEvent[] {
  return events
    .filter((event) => event.kind === kind && event.status === 'pending' && (event.notBefore ?? 0) <= now)
    .sort((a, b) => a.at - b.at)
}

/** Gives back what was worked on; answers the events that are given up. */
export function settle(queue: WorkQueue, ids: string[], outcome: WorkOutcome, now: number): QueuedEvent[] {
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

/** Brings back what was worked on when the application ended; answers the events that are given up. */
export function recover(queue: WorkQueue): QueuedEvent[] {
  const interrupted = queue.events.filter(({ status }) => status === 'running')
  for (const event of interrupted) event.status = 'pending'
  return countFailure(queue, interrupted)
}

function countFailure(queue: WorkQueue, failed: QueuedEvent[]): QueuedEvent[] {
  for (const event of failed) event.attempts++
  const givenUp = failed.filter(({ attempts }) => attempts >= MAX_ATTEMPTS)
  queue.events = queue.events.filter((event) => !givenUp.includes(event))
  return givenUp
}

/** How long work rests after a failure that says nothing about it. */
export function retryDelay(attempts: number): number {
  return RETRY_MINUTES[Math.min(attempts, RETRY_MINUTES.length - 1)]! * MINUTE_MS
}
