// The finished review that the user hasn't read yet.

import { dropOutbox, outboxHas } from '../../chat/outbox.ts'
import type { OutboxItem } from '../../chat/outbox-plan.ts'
import { logDecision } from '../../foundation/log/evaluation-log.ts'
import { type CarriedReview, heartbeatState, type PendingReview } from '../heartbeat-state.ts'

const MOST_CARRIED = 3

/** Keeps a review until the next day. One that the user hasn't read is added to it. */
export function keepForMorning(review: PendingReview): void {
  const earlier = waitingReview()
  const reviews = earlier ? [asCarried(earlier), ...(earlier.carried ?? [])] : []
  // A crash can have come before the end of this review was recorded.
  const unread = reviews.filter(({ day }) => day !== review.day)
  for (const { day } of unread.slice(MOST_CARRIED)) {
    logDecision('daily-review', { kind: 'deliver', day, outcome: 'dropped-superseded' })
  }
  const carried = unread.slice(0, MOST_CARRIED)
  heartbeatState.change((state) => {
    state.pending = { ...review, ...(carried.length > 0 && { carried }) }
  })
  dropOutbox(({ source }) => source === 'review')
}

const asCarried = ({ day, message, imported }: PendingReview): CarriedReview => ({ day, message, imported })

/**
 * Returns null if there is nothing to tell. What has left the outbox counts as told, even if a crash came before this was
 * recorded here: nothing is said twice.
 */
export function waitingReview(): PendingReview | null {
  const { pending } = heartbeatState.read()
  if (!pending || pending.deliveredAt || pending.dropped) return null
  return pending.queuedAt && !outboxHas({ key: 'review' }) ? null : pending
}

export function changePending(changes: Partial<PendingReview>): void {
  heartbeatState.change(({ pending }) => void Object.assign(pending!, changes))
}

/** Nobody gets to read the waiting review any more. */
export function dropReview(outcome: string): void {
  const pending = waitingReview()
  if (!pending) return
  changePending({ dropped: true })
  dropOutbox(({ source }) => source === 'review')
  logDecision('daily-review', { kind: 'deliver', day: pending.day, outcome })
}

/** Records that the user was told about the review. */
export function recordSentReview(items: OutboxItem[], at: number): void {
  const { pending } = heartbeatState.read()
  if (!pending || !items.some(({ source }) => source === 'review')) return
  changePending({ deliveredAt: at })
  logDecision('daily-review', {
    ...{
      kind: 'deliver',
      day: pending.day,
      outcome: hasText(pending) ? 'posted' : 'posted-as-a-closing-line',
    },
    ...{ refreshed: pending.refreshedAt !== undefined, imports: pending.imported.length },
    ...{ answered: pending.message !== '', carried: pending.carried?.map(({ day }) => day) ?? [] },
  })
}

/** Whether there are answers, and not only pages that were saved. */
export function hasText({ message, carried = [] }: PendingReview): boolean {
  return [message, ...carried.map((earlier) => earlier.message)].some((text) => text.trim() !== '')
}
