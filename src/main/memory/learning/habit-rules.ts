// When what the user did a few times is a habit.

/** A choice is one when the last so many were the same. */
export const HABIT_MIN = 3

/** The choice that the last three have in common. */
export function agreed<Choice>(choices: Choice[]): Choice | undefined {
  const last = choices.slice(-HABIT_MIN)
  return last.length === HABIT_MIN && new Set(last).size === 1 ? last[0] : undefined
}

export interface ReminderSlot {
  /** Of the day, at a full or half hour. */
  minute: number
  /** So many of the last reminders were set for about that time. */
  count: number
  of: number
}

const COMPARED_REMINDERS = 20
const SLOT_MINUTES = 30
const DAY_MINUTES = 24 * 60

/** The time of day at which at least a third of the last reminders were to ring. Minutes of the day, the oldest first. */
export function usualReminderSlot(minutes: number[]): ReminderSlot | undefined {
  const last = minutes.slice(-COMPARED_REMINDERS)
  const slots = Map.groupBy(
    last,
    (minute) => (Math.round(minute / SLOT_MINUTES) * SLOT_MINUTES) % DAY_MINUTES,
  )
  // Of two that are equally common, the one that came up first stays first.
  const [common] = [...slots].sort(([, one], [, other]) => other.length - one.length)
  if (!common) return undefined
  const [minute, { length: count }] = common
  return count >= HABIT_MIN && count * 3 >= last.length ? { minute, count, of: last.length } : undefined
}

export interface ActivitySpan {
  /** Hours of the day. */
  from: number
  to: number
  samples: number
}

const MIN_SAMPLES = 40
/** At this hour hardly anybody works, so a day's work never spans it. */
const DAY_BEGINS = 5

/** The hours between which most of a user's activity falls; `hours` counts it for each hour of the day. */
export function activeSpan(hours: number[]): ActivitySpan | undefined {
  const samples = hours.reduce((sum, count) => sum + count, 0)
  if (samples < MIN_SAMPLES) return undefined
  const day = Array.from({ length: 24 }, (_, passed) => (DAY_BEGINS + passed) % 24)
  const hourWith = (tenths: number) => {
    let sum = 0
    return day.find((hour) => {
      sum += hours[hour]!
      return sum * 10 >= samples * tenths
    })!
  }
  return { from: hourWith(1), to: (hourWith(9) + 1) % 24, samples }
}
