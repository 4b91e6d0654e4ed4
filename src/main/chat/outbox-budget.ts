// How many messages a day the assistant may send without being asked. Good reactions of the user raise the number, bad
// ones lower it.

import { dayOf } from '../../shared/dates/days.ts'
import type { OutboxSource } from './outbox-plan.ts'

export type Rating = 'pos' | 'neg'

/** One message that was sent. */
export interface OutboxSent {
  at: number
  sources: OutboxSource[]
  /** Whether the message used up a part of the day's budget. Items that were added to a scheduled brief don't. */
  counted: boolean
  /** Tied to the clock, as in `OutboxItem`. */
  solo?: boolean
  rating?: Rating
}

const DAY_MS = 24 * 60 * 60 * 1000
const JUDGED_DAYS = 14
/** The budget until there are enough reactions. */
const FIRST_BUDGET = 2

/** How many messages the assistant may send in a day. */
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

/** How many messages were sent today, either those that are tied to the clock (`isSolo`) or the others. */
export function sentToday(sent: OutboxSent[], isSolo: boolean): number {
  const today = dayOf(Date.now())
  return sent.filter(({ at, counted, solo = false }) => counted && solo === isSolo && dayOf(at) === today)
    .length
}

/** What the user writes within this time after a message counts as a reaction to it. */
const ANSWER_MS = 30 * 60 * 1000
/** A tapped chip counts as a reaction to the last message of its source, if that is not older than this. */
const CHIP_MS = 3 * DAY_MS

/** The message that a reaction is about. A message keeps its first rating. */
export function ratedMessage(sent: OutboxSent[], source?: OutboxSource): OutboxSent | undefined {
  const recent = sent.filter(({ at }) => at >= Date.now() - (source ? CHIP_MS : ANSWER_MS))
  if (!source) return recent.findLast(({ counted, rating }) => counted && !rating)
  const latest = recent.findLast(({ sources }) => sources.includes(source))
  return latest?.rating ? undefined : latest
}
