// The form fields in which the user says when a task runs, and how they are turned into the schedule that is stored, and back.

import type { ScheduleSpec } from '../../src/shared/contract/bot-schedules.ts'
import { isWorkWeek, WORKDAYS } from '../../src/shared/dates/calendar-words.ts'
import { timeOfDay } from '../../src/shared/dates/day-labels.ts'
import { atLocal, dayOf, MORNING, minutesOf, timeOfMinutes } from '../../src/shared/dates/days.ts'

/** A number means "every week on this day", from 0 for Sunday. */
export type Repeat = 'once' | 'daily' | 'weekdays' | 'monthly' | '0' | '1' | '2' | '3' | '4' | '5' | '6'

export interface ScheduleFields {
  repeat: Repeat
  /** YYYY-MM-DD. Only used with "once". */
  date: string
  /** HH:MM */
  time: string
  /** The day of the month, or -1 for the last one. Only used with "monthly". */
  day: number
}

const HOUR_MS = 60 * 60 * 1000

/** Returns what a new form proposes: the next full hour for a task that runs once, else nine in the morning. */
export function proposedFields(repeat: 'once' | 'daily'): ScheduleFields {
  const soon = new Date(Date.now() + HOUR_MS)
  soon.setMinutes(0)
  const date = dayOf(soon.getTime())
  const time = repeat === 'once' ? timeOfDay(soon) : timeOfMinutes(MORNING)
  return { repeat, date, time, day: new Date().getDate() }
}

/** What can be wrong with the fields: one of them is empty, or the time has passed. */
export type FieldsProblem = 'incomplete' | 'past'

export function specFromFields({ repeat, date, time, day }: ScheduleFields): ScheduleSpec | FieldsProblem {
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
  if (repeat === 'monthly') return { kind: 'monthly', ...clock, day }
  return { kind: 'weekly', dow: Number(repeat), ...clock }
}

/** Returns the fields for a schedule, or null if they can't show it, as with "every third day" or "the second Tuesday". */
export function fieldsFromSpec(spec: ScheduleSpec): ScheduleFields | null {
  if (spec.kind === 'once') {
    return { ...proposedFields('once'), date: dayOf(spec.at), time: timeOfDay(new Date(spec.at)) }
  }
  const repeat = repeatOf(spec)
  if (!repeat) return null
  const time = timeOfMinutes(spec.hh * 60 + spec.mm)
  return { ...proposedFields('daily'), repeat, time, ...('day' in spec && { day: spec.day }) }
}

const DAYS_A_WEEK = 7

function repeatOf(spec: ScheduleSpec): Repeat | null {
  if (spec.kind === 'weekly') return String(spec.dow) as Repeat
  if ('day' in spec) return 'monthly'
  if (spec.kind !== 'daily') return null
  const days = new Set(spec.days)
  if (days.size === 0 || days.size === DAYS_A_WEEK) return 'daily'
  return isWorkWeek([...days]) ? 'weekdays' : null
}
