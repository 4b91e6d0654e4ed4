// What the heartbeat has to know after a restart.

import { list, number, onlyText, record, rowsOf, text, texts } from '../../shared/untrusted.ts'
import { type Marks, storedMarks } from '../chat/marks.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { stateFile } from '../foundation/state-file.ts'

export interface ReviewQuestion {
  /** Something from the day that needs the user again, or something that may interest them. */
  kind: 'follow-up' | 'interest'
  q: string
  why: string
  /** Where the answer may be found. */
  plan: string
  /** What the user may want done next, as they would say it. */
  refresh?: string
}

export interface SavedPage {
  title: string
  relPath: string
}

/** The review of one day. */
export interface ReviewRecord {
  day: string
  startedAt: number
  /** How often the model was asked about this day. */
  attempts: number
  /** The pages that were saved so far. */
  imported: SavedPage[]
  /** Present once the model has read the day. */
  questions?: ReviewQuestion[]
  zh?: boolean
  /** No attempt is made before this moment. */
  retryAfter?: number
  doneAt?: number
  empty?: boolean
  error?: boolean
}

export interface CarriedReview {
  day: string
  /** The answers to the questions of the day. Their last lines can be chips. */
  message: string
  /** Whether the answers may repeat the user's mail. */
  quotesMail: boolean
  imported: SavedPage[]
}

/** A finished review that the user gets to read on a later day. */
export interface PendingReview extends CarriedReview {
  reviewedAt: number
  catchUp?: boolean
  zh: boolean
  questions: ReviewQuestion[]
  /** Earlier reviews that the user has not read, the latest first. */
  carried?: CarriedReview[]
  /** When it was given to the outbox. */
  queuedAt?: number
  /** When its answers were checked again. */
  refreshedAt?: number
  deliveredAt?: number
  /** Nobody gets to read it any more. */
  dropped?: boolean
}

/** What a check-in has said. */
export interface Told extends Marks {
  at: number
  text: string
}

interface HeartbeatState {
  /** The check-in that was dealt with last, such as "2026-11-30#0" for the first one of that day. */
  beatSlot?: string
  /** What the assistant saw at its last look, as a hash. */
  beatFingerprint?: string
  /** How many check-ins since then have found nothing new. */
  beatSkipped: number
  /** What check-ins have said in the last weeks, the oldest first. */
  told: Told[]
  /** The latest events of the calendar that were dealt with when they began, by id or title, and start. */
  offeredEvents: string[]
  review?: ReviewRecord
  pending?: PendingReview
  /** Until when the user's days were reviewed. */
  coveredUntil: number
  /** The page that the evening review made from each meeting, chat or dictation, by its key. */
  importedKeys: Record<string, string>
}

/** Fields of other versions stay in the file. */
export const heartbeatState = stateFile<HeartbeatState>(
  () => dataPath('bot', 'heartbeat.json'),
  (stored) => ({
    ...stored,
    beatSlot: onlyText(stored.beatSlot),
    beatFingerprint: onlyText(stored.beatFingerprint),
    beatSkipped: number(stored.beatSkipped),
    told: list(stored.told)
      .map(record)
      .map((one) => ({ at: number(one.at), text: text(one.text), ...storedMarks(one) })),
    offeredEvents: texts(stored.offeredEvents),
    review: reviewFrom(stored.review),
    pending: pendingFrom(stored.pending),
    coveredUntil: number(stored.coveredUntil),
    importedKeys: rowsOf(stored.importedKeys, (path) => onlyText(path)),
  }),
)

function reviewFrom(stored: unknown): ReviewRecord | undefined {
  const review = record(stored)
  const day = onlyText(review.day)
  if (!day) return undefined
  return {
    ...review,
    day,
    startedAt: number(review.startedAt),
    attempts: number(review.attempts),
    imported: pagesFrom(review.imported),
    questions: Array.isArray(review.questions) ? questionsFrom(review.questions) : undefined,
  }
}

function pendingFrom(stored: unknown): PendingReview | undefined {
  const pending = record(stored)
  const carried = carriedFrom(pending)
  if (!carried) return undefined
  return {
    ...pending,
    ...carried,
    reviewedAt: number(pending.reviewedAt),
    zh: pending.zh === true,
    questions: questionsFrom(pending.questions),
    carried: list(pending.carried).flatMap((one) => carriedFrom(record(one)) ?? []),
  }
}

function carriedFrom(stored: Record<string, unknown>): CarriedReview | undefined {
  const { day, message, imported } = stored
  if (typeof day !== 'string') return undefined
  const { quotesMail } = storedMarks(stored)
  return { day, message: text(message), quotesMail, imported: pagesFrom(imported) }
}

function pagesFrom(stored: unknown): SavedPage[] {
  return list(stored).map((page) => ({
    title: text(record(page).title),
    relPath: text(record(page).relPath),
  }))
}

function questionsFrom(stored: unknown): ReviewQuestion[] {
  return list(stored).map((question) => {
    const { kind, q, why, plan, refresh } = record(question)
    return {
      ...{ kind: kind === 'follow-up' ? kind : 'interest', q: text(q), why: text(why), plan: text(plan) },
      ...(text(refresh) && { refresh: text(refresh) }),
    }
  })
}
