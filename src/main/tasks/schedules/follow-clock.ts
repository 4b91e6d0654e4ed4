// A routine comes at a time of the day. Where the clock was set back or the user has travelled, its next run moves along;
// it would otherwise be at the hour of another country, or sleep for as long as the clock had been fast. A reminder that a
// fast clock has had ring or miss its time is still to come.

import type { Schedule } from '../../../shared/contract/schedules.ts'
import { noticeTimeZone } from '../../foundation/system/time-zone.ts'
import { computeNextRun } from './next-run.ts'
import { forgetRetries } from './schedule-retries.ts'
import { readSchedules, storeSchedules } from './schedule-store.ts'

const DAY_MS = 24 * 60 * 60 * 1000

export function followClock(): void {
  noticeTimeZone()
  const schedules = readSchedules()
  const early = schedules.filter(wasTooEarly)
  for (const schedule of early) beginAnew(schedule)
  const strayed = schedules.filter(isAstray)
  for (const schedule of strayed) schedule.nextRunAt = nextRunByClock(schedule)
  if (early.length + strayed.length > 0) storeSchedules(schedules)
}

/** Clocks are set right by some seconds now and then, and no reminder rings twice for that. */
const SET_RIGHT_MS = 10 * 60 * 1000

/** Whether a reminder ended, or was put off, at a moment that is still to come. */
function wasTooEarly({ spec, enabled, endedAt = 0, deferredFromAt = 0 }: Schedule): boolean {
  const now = Date.now()
  const isToCome = spec.kind === 'once' && spec.at > now + SET_RIGHT_MS
  return isToCome && (enabled ? deferredFromAt : endedAt) > now
}

function beginAnew(schedule: Schedule): void {
  forgetRetries(schedule)
  for (const time of ['lastRunAt', 'endedAt', 'deferredFromAt'] as const) delete schedule[time]
  Object.assign(schedule, { enabled: true, nextRunAt: computeNextRun(schedule.spec) })
}

function isAstray(schedule: Schedule): boolean {
  const { enabled, nextRunAt, deferredFromAt } = schedule
  const isAhead = enabled && !deferredFromAt && nextRunAt > Date.now()
  return isAhead && nextRunAt !== nextRunByClock(schedule)
}

function nextRunByClock({ spec, nextRunAt, lastRunAt = 0 }: Schedule): number {
  const now = Date.now()
  // A clock that was set back a little comes to a time again at which the routine has already run.
  const from = lastRunAt > now && lastRunAt < now + DAY_MS ? lastRunAt : now
  // A journey to the east may pass over the time at which the routine was to run: it is late then, not a day later.
  return computeNextRun(spec, Math.min(from, nextRunAt - DAY_MS / 2))
}
