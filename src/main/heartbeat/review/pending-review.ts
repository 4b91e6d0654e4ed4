// The finished review that the user hasn't read yet.

import type { PagePlace } from '../../../shared/contract/wiki.ts'
import { shiftDay } from '../../../shared/dates/days.ts'
import { readFront, splitFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { dropOutbox, outboxHas } from '../../chat/outbox.ts'
import type { OutboxItem } from '../../chat/outbox-plan.ts'
import { logDecision } from '../../foundation/log/evaluation-log.ts'
import { deleteEventsSince } from '../../knowledge/journal.ts'
import { forgetWrittenPage } from '../../knowledge/people-and-projects/written-parts.ts'
import { type CarriedReview, heartbeatState, type PendingReview, type SavedPage } from '../heartbeat-state.ts'

const MOST_CARRIED = 3

/** Keeps a review until the next day. One that the user hasn't read is added to it. */
export function keepForMorning(review: PendingReview): void {
  const earlier = waitingReview()
  const reviews = earlier ? [asCarried(earlier), ...(earlier.carried ?? [])] : []
  // A crash can have come before the end of this review was recorded.
  const unread = reviews.filter(({ day }) => day !== review.day)
  for (const { day } of unread.slice(MOST_CARRIED)) {
    logDecision('daily-review', { leg: 'deliver', day, outcome: 'dropped-superseded' })
  }
  const carried = unread.slice(0, MOST_CARRIED)
  heartbeatState.change((state) => {
    state.pending = { ...review, ...(carried.length > 0 && { carried }) }
  })
  dropOutbox(({ source }) => source === 'review')
}

function asCarried({ day, message, quotesMail, imported }: PendingReview): CarriedReview {
  return { day, message, quotesMail, imported }
}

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
  logDecision('daily-review', { leg: 'deliver', day: pending.day, outcome })
}

/** The sign of a saved page in the journal. */
export const REVIEW_ICON = '📚'
/** The signs of all saved pages: documents, pictures and chats with other applications, too. */
const SAVED_ICONS = `📄📸🤖${REVIEW_ICON}`
/** A day is reviewed at most this long after it. */
const LATEST_REVIEW_MS = 7 * 24 * 60 * 60_000

/** To be called when a page was deleted. Nobody reads any more that the review has saved it. */
export function forgetSavedPage(page: PagePlace, text: string): void {
  const { field } = readFront(splitFrontmatter(text).front)
  const savedAt = Date.parse(field('ingested'))
  if (savedAt) deleteEventsSince(savedAt - LATEST_REVIEW_MS, SAVED_ICONS, field('title'))
  if (field('via') !== 'review') return
  forgetWrittenPage(page)

  const without = (pages: SavedPage[]) => pages.filter(({ relPath }) => relPath !== page.relPath)
  changeWaiting(({ importedKeys, review, pending }) => {
    // The key stays, since nothing gets a second page.
    for (const [key, path] of Object.entries(importedKeys)) if (path === page.relPath) importedKeys[key] = ''
    for (const told of [review, pending, ...(pending?.carried ?? [])]) {
      if (told) told.imported = without(told.imported)
    }
  })
}

/**
 * To be called when something that was said on a day was deleted. The answers and questions about that day may tell of it, unless
 * `mayTell` knows better. What was said late belongs to the review of the next day.
 */
export function forgetAnswersAbout(
  day: string | 'any day',
  mayTell: (text: string) => boolean = () => true,
): void {
  const days = day === 'any day' ? null : [day, shiftDay(day, 1)]
  const isMeant = (told?: { day: string }) => told !== undefined && (!days || days.includes(told.day))
  const known = heartbeatState.read()
  if (![known.review, known.pending, ...(known.pending?.carried ?? [])].some(isMeant)) return
  changeWaiting(({ review, pending }) => {
    for (const told of [pending, ...(pending?.carried ?? [])]) {
      if (isMeant(told) && mayTell(told!.message)) told!.message = ''
    }
    for (const asked of [review, pending]) {
      if (asked?.questions && isMeant(asked))
        asked.questions = asked.questions.filter(({ q, why }) => !mayTell(`${q} ${why}`))
    }
  })
}

/** Changes what was found out about the latest days. If the user hasn't read it yet, they get what is left. */
function changeWaiting(change: Parameters<typeof heartbeatState.change>[0]): void {
  const isWaiting = waitingReview() !== null
  heartbeatState.change((state) => {
    change(state)
    if (isWaiting) delete state.pending!.queuedAt
  })
  if (!isWaiting) return
  dropOutbox(({ source }) => source === 'review')
  const left = heartbeatState.read().pending!
  const isAnySaved = [left, ...(left.carried ?? [])].some(({ imported }) => imported.length > 0)
  if (!hasText(left) && !isAnySaved) dropReview('lapsed-notes-only')
}

/** Records that the user was told about the review. */
export function recordSentReview(items: OutboxItem[], at: number): void {
  const { pending } = heartbeatState.read()
  if (!pending || !items.some(({ source }) => source === 'review')) return
  changePending({ deliveredAt: at })
  logDecision('daily-review', {
    leg: 'deliver',
    day: pending.day,
    outcome: hasText(pending) ? 'posted' : 'posted-as-a-closing-line',
    refreshed: pending.refreshedAt !== undefined,
    imports: pending.imported.length,
    answered: pending.message !== '',
    carried: pending.carried?.map(({ day }) => day) ?? [],
  })
}

/** Whether there are answers, and not only pages that were saved. */
export function hasText({ message, carried = [] }: PendingReview): boolean {
  return [message, ...carried.map((earlier) => earlier.message)].some((text) => text.trim() !== '')
}
