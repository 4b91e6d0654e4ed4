// Which day is to be reviewed now, and which part of it.

import { atLocal, isWeekend, minuteOfDay, minutesOf, shiftDay } from '../../../shared/dates/days.ts'
import { localDateStamp } from '../../../shared/text.ts'

const HOUR_MS = 60 * 60 * 1000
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
  const { withWeekends } = reviewTime()
  const isFree = (day: string) => !withWeekends && isWeekend(new Date(atLocal(day)))
  const today = localDateStamp()
  if (minutesSinceReviewTime() >= 0) return isFree(today) ? null : { day: today, isCatchUp: false }
  let day = shiftDay(today, -1)
  for (let back = 1; isFree(day) && back < MOST_DAYS_BACK; back++) day = shiftDay(day, -1)
  return { day, isCatchUp: true }
}

/** Negative before the time of today's review. */
export function minutesSinceReviewTime(): number {
  return minuteOfDay(new Date()) - reviewTime().minutes
}

/** The part of the day that no review has read yet. It begins in the evening before, after the review of that day. */
export function spanToReview(
  { day, isCatchUp }: ReviewedDay,
  coveredUntil: number,
): { from: number; to: number } {
  const midnight = atLocal(day)
  // On Monday, the weekend is read with Friday. A day on which the user has crossed time zones may also end later than here.
  const to = isCatchUp ? atLocal(localDateStamp()) : Date.now()
  // After the clock was set back, the last review may seem to be in the future.
  const covered = coveredUntil > 0 && coveredUntil <= Date.now() ? coveredUntil : midnight
  return { from: Math.max(midnight - 12 * HOUR_MS, covered), to }
}
