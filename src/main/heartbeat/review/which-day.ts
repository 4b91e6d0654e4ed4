// Which day is to be reviewed now, and which part of it.

import { atLocal, isWeekend, minuteOfDay, minutesOf, shiftDay } from '../../../shared/dates/days.ts'
import { localDateStamp } from '../../../shared/text.ts'

const NOON = 12 * 60
const REVIEW_AT = '18:30'
/** On Monday morning, the last working day is three days ago. */
const MOST_DAYS_BACK = 4

export interface ReviewedDay {
  day: string
  /** The day is over, since nobody reviewed it in its evening. */
  isCatchUp: boolean
}

/** `OMBREL_REVIEW_AT` sets another time, and then weekends are reviewed too. */
function reviewTime(): { minutes: number; withWeekends: boolean } {
  const set = minutesOf(process.env.OMBREL_REVIEW_AT ?? '')
  return { minutes: set ?? minutesOf(REVIEW_AT)!, withWeekends: set !== null }
}

/** Null on a weekend, when the user has the evening off. */
export function dayToReview(): ReviewedDay | null {
  const today = localDateStamp()
  if (minutesSinceReviewTime() >= 0) return isFree(today) ? null : { day: today, isCatchUp: false }
  return { day: lastDayBefore(today), isCatchUp: true }
}

const isFree = (day: string) => !reviewTime().withWeekends && isWeekend(new Date(atLocal(day)))

/** The last day that is reviewed before this one. */
function lastDayBefore(day: string): string {
  let before = shiftDay(day, -1)
  for (let back = 1; isFree(before) && back < MOST_DAYS_BACK; back++) before = shiftDay(before, -1)
  return before
}

/** Negative before the time of today's review. */
export function minutesSinceReviewTime(): number {
  return minuteOfDay(new Date()) - reviewTime().minutes
}

/**
 * The part of the day that no review has read yet. It begins after the review of the last day, so what was done late in its evening or
 * at a weekend isn't lost.
 */
export function spanToReview(
  { day, isCatchUp }: ReviewedDay,
  coveredUntil: number,
): { from: number; to: number } {
  const midnight = atLocal(day)
  const to = isCatchUp ? atLocal(shiftDay(day, 1)) : Date.now()
  // After the clock was set back, the last review may seem to be in the future.
  const covered = coveredUntil > 0 && coveredUntil <= Date.now() ? coveredUntil : midnight
  return { from: Math.max(atLocal(lastDayBefore(day), NOON), covered), to }
}
