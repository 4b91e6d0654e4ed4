// Decides which scheduled tasks are listed as reminders and which as routines, and words the time of each.

import type { Schedule, ScheduleSpec } from '../../src/shared/contract/schedules.ts'
import { isWorkWeek, ordinal, WEEKDAYS } from '../../src/shared/dates/calendar-words.ts'
import { whenLabel } from '../../src/shared/dates/day-labels.ts'
import { timeOfMinutes } from '../../src/shared/dates/days.ts'
import { stateOf } from '../schedules/next-run-label.ts'

const bySoonest = (one: Schedule, other: Schedule) => one.nextRunAt - other.nextRunAt

const MISSED_SHOWN_MS = 7 * 24 * 60 * 60 * 1000

/** Whether a reminder came due within the last week but never rang, because Ombrel was closed then. */
export function wasMissed(task: Schedule, now: Date): boolean {
  return stateOf(task, now) === 'missed' && now.getTime() - task.nextRunAt < MISSED_SHOWN_MS
}

/** Returns the reminders that are still to come or were missed. Those that have rung or were paused are left out. */
export function reminders(tasks: Schedule[], now: Date): Schedule[] {
  return tasks
    .filter((task) => (task.spec.kind === 'once' && task.enabled) || wasMissed(task, now))
    .sort(bySoonest)
}

export function routines(tasks: Schedule[]): Schedule[] {
  return tasks.filter(({ spec }) => spec.kind !== 'once').sort(bySoonest)
}

export function timingLine(task: Schedule, now: Date): string {
  const { spec, enabled, nextRunAt, deferredFromAt } = task
  const when = deferredFromAt ? 'after this meeting' : whenLabel(nextRunAt, 'en', now)
  if (wasMissed(task, now)) return `missed ${when}`
  if (spec.kind === 'once') return when
  return `${rhythm(spec)} · ${enabled ? `next ${when}` : 'paused'}`
}

/** Says how often a routine runs: "weekdays 09:00", "Mon/Wed 09:00", "last Fri 17:00 monthly". */
function rhythm(spec: Exclude<ScheduleSpec, { kind: 'once' }>): string {
  const time = timeOfMinutes(spec.hh * 60 + spec.mm)
  switch (spec.kind) {
    case 'daily':
      return `${daysText(spec.days)} ${time}`
    case 'weekly':
      return `${WEEKDAYS[spec.dow]} ${time} weekly`
    case 'monthly':
      return `${monthDay(spec)} ${time} monthly`
    case 'every':
      return `every ${spec.n}d ${time}`
  }
}

function daysText(days: number[] | undefined): string {
  if (!days?.length) return 'daily'
  return isWorkWeek(days) ? 'weekdays' : days.map((day) => WEEKDAYS[day]).join('/')
}

function monthDay(spec: ScheduleSpec & { kind: 'monthly' }): string {
  if ('nth' in spec) return `${ordinal(spec.nth)} ${WEEKDAYS[spec.dow]}`
  return spec.day === -1 ? 'last day' : `day ${spec.day}`
}
