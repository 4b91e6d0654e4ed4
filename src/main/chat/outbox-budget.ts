// How often the assistant may speak unasked: the user's reactions earn it more of the day, or less.

import { dayOf } from '../../shared/dates/days.ts'
import type { OutboxSource } from './outbox-plan.ts'

export type Rating = 'pos' | 'neg'

/** One message that went out. */
export interface OutboxSent {
  at: number
  sources: OutboxSource[]
  /** False for what stood below a scheduled brief. */
  counted: boolean
  solo?: boolean
  rating?: Rating
}

const DAY_MS = 24 * 60 * 60 * 1000
const JUDGED_DAYS = 14
/** Until there are enough reactions to go by. */
const FIRST_BUDGET = 2

/** How many messages fit into a day. */
export function dailyBudget(sent: OutboxSent[]): number {
  const now = Date.now()
  const recent = sent.filter(({ at, counted }) => counted && at >= now - JUDGED_DAYS * DAY_MS)
  const liked = recent.filter(({ rating }) => rating === 'pos').length
  const disliked = recent.filter(({ rating }) => rating === 'neg').length
  const ignored = recent.filter(({ at, rating }) => !rating && at < now - DAY_MS).length

  const judged = liked + disliked
  if (judged < 4) return FIRST_BUDGET
  const welcome = liked / (judged + ignored / 10)
  if (welcome >= 0.8 && judged >= 8) return 4
  if (welcome >= 0.6) return 3
  return welcome <= 0.25 ? 1 : 2
}

/** How many messages of the one kind or the other went out today. */
export function sentToday(sent: OutboxSent[], isSolo: boolean): number {
  const today = dayOf(Date.now())
  return sent.filter(({ at, counted, solo = false }) => counted && solo === isSolo && dayOf(at) === today)
    .length
}

/** A plain answer in the chat soon after a message speaks of it; a chip speaks of the last one of its kind. */
const ANSWER_MS = 30 * 60 * 1000
const CHIP_MS = 3 * DAY_MS

/** The message that a reaction is about. The first reaction to a message stands. */
export function ratedMessage(sent: OutboxSent[], source?: OutboxSource): OutboxSent | undefined {
  const recent = sent.filter(({ at }) => at >= Date.now() - (source ? CHIP_MS : ANSWER_MS))
  if (!source) return recent.findLast(({ counted, rating }) => counted && !rating)
  const latest = recent.findLast(({ sources }) => sources.includes(source))
  return latest?.rating ? undefined : latest
}
