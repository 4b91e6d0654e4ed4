// The fields in which a user says when a scheduled task runs, and the spec that they stand for.

import { WORKDAYS } from './calendar-words.ts'
import type { ScheduleSpec } from './contract/schedules.ts'
import { atLocal, minutesOf } from './days.ts'

/** A number is a day of the week, from 0, Sunday. */
export type Repeat = 'once' | 'daily' | 'weekdays' | '0' | '1' | '2' | '3' | '4' | '5' | '6'

export interface ScheduleFields {
  repeat: Repeat
  /** YYYY-MM-DD; only "once" has a use for it. */
  date: string
  /** HH:MM */
  time: string
}

/** What is wrong with the fields: one of them is empty, or their moment has passed. */
export type FieldsProblem = 'incomplete' | 'past'

export function specFromFields({ repeat, date, time }: ScheduleFields): ScheduleSpec | FieldsProblem {
  const minutes = minutesOf(time)
  if (minutes === null) return 'incomplete'
  if (repeat === 'once') {
    if (!date) return 'incomplete'
    const at = atLocal(date, minutes)
    return at > Date.now() ? { kind: 'once', at } : 'past'
  }
  const clock = { hh: Math.floor(minutes / 60), mm: minutes % 60 }
  if (repeat === 'daily') return { kind: 'daily', ...clock }
  if (repeat === 'weekdays') return { kind: 'daily', ...clock, days: WORKDAYS }
  return { kind: 'weekly', dow: Number(repeat), ...clock }
}
