// How a model is told when a task runs. Pages say it in their own, shorter way.

import { isWorkWeek, ordinal, WEEKDAY_NAMES, WEEKDAYS } from '../../../shared/calendar-words.ts'
import type { ScheduleSpec } from '../../../shared/contract/schedules.ts'
import { dayAndTime } from '../../../shared/day-labels.ts'
import { timeOfMinutes } from '../../../shared/days.ts'

/** "weekdays at 09:00", "monthly, last Friday at 17:00" */
export function describeSpec(spec: ScheduleSpec): string {
  if (spec.kind === 'once') return `once at ${dayAndTime(spec.at)}`
  return `${rhythm(spec)} at ${timeOfMinutes(spec.hh * 60 + spec.mm)}`
}

function rhythm(spec: Exclude<ScheduleSpec, { kind: 'once' }>): string {
  switch (spec.kind) {
    case 'daily':
      if (!spec.days?.length) return 'daily'
      return isWorkWeek(spec.days) ? 'weekdays' : spec.days.map((day) => WEEKDAYS[day]).join('/')
    case 'weekly':
      return `every ${WEEKDAY_NAMES[spec.dow]}`
    case 'monthly':
      if ('nth' in spec) return `monthly, ${ordinal(spec.nth)} ${WEEKDAY_NAMES[spec.dow]}`
      return `monthly on the ${ordinal(spec.day)}${spec.day === -1 ? ' day' : ''}`
    case 'every':
      return `every ${spec.n} days`
  }
}
