// Decides when something that the user did a few times is a habit.

/** How many times in a row the user has to choose the same thing until it is a habit. */
export const HABIT_MIN = 3

/** Returns the choice that was made the last three times, or undefined when the last three differ. */
export function agreed<Choice>(choices: Choice[]): Choice | undefined {
  const last = choices.slice(-HABIT_MIN)
  return last.length === HABIT_MIN && new Set(last).size === 1 ? last[0] : undefined
}

export interface ReminderSlot {
  /** The minute of the day, always a full or half hour. */
  minute: number
  /** How many of the last reminders were set for about that time. */
  count: number
  /** How many reminders were looked at. */
  of: number
}

const COMPARED_REMINDERS = 20
const SLOT_MINUTES = 30
const DAY_MINUTES = 24 * 60

/**
 * Returns the time of day that at least a third of the last reminders have in common. `minutes` are the minutes of the
 * day for which they were set, the oldest first.
 */
export function usualReminderSlot(minutes: number[]): ReminderSlot | undefined {
  const last = minutes.slice(-COMPARED_REMINDERS)
  const slots = Map.groupBy(
    last,
    (minute) => (Math.round(minute / SLOT_MINUTES) * SLOT_MINUTES) % DAY_MINUTES,
  )
  // If two times are equally common, the one that was used first wins.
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
/**
 * The day is counted from this hour, at which hardly anybody works, so that a late evening belongs to the day before.
 */
const DAY_BEGINS = 5

/**
 * Returns the hours between which most activity happens. `hours` has the amount of activity for each hour of the day.
 */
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
