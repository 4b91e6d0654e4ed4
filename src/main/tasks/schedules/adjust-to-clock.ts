// Corrects the times of scheduled tasks after the clock of the computer was changed or the user has travelled. Routines
// run at a time of day, so their next run has to be worked out again. A reminder that came too early, because the clock
// was fast, comes again at its real time.

import type { Schedule } from '../../../shared/contract/schedules.ts'
import { noticeTimeZone } from '../../foundation/system/time-zone.ts'
import { computeNextRun } from './next-run.ts'
import { clearRetries } from './schedule-retries.ts'
import { readSchedules, storeSchedules } from './schedule-store.ts'

const DAY_MS = 24 * 60 * 60 * 1000

export function adjustToClock(): void {
  noticeTimeZone()
  const schedules = readSchedules()
  const early = schedules.filter(wasTooEarly)
  for (const schedule of early) startAgain(schedule)
  const shifted = schedules.filter(hasWrongNextRun)
  for (const schedule of shifted) schedule.nextRunAt = nextRunByClock(schedule)
  if (early.length + shifted.length > 0) storeSchedules(schedules)
}

/** Computers often correct their clock by some seconds. Smaller changes than this don't make a reminder come twice. */
const SMALL_CORRECTION_MS = 10 * 60 * 1000

/** Whether a reminder has ended or was postponed at a time that, by the corrected clock, is still to come. */
function wasTooEarly({ spec, enabled, endedAt = 0, deferredFromAt = 0 }: Schedule): boolean {
  const now = Date.now()
  const isToCome = spec.kind === 'once' && spec.at > now + SMALL_CORRECTION_MS
  return isToCome && (enabled ? deferredFromAt : endedAt) > now
}

function startAgain(schedule: Schedule): void {
  clearRetries(schedule)
  for (const time of ['lastRunAt', 'endedAt', 'deferredFromAt'] as const) delete schedule[time]
  Object.assign(schedule, { enabled: true, nextRunAt: computeNextRun(schedule.spec) })
}

function hasWrongNextRun(schedule: Schedule): boolean {
  const { enabled, nextRunAt, deferredFromAt } = schedule
  const isAhead = enabled && !deferredFromAt && nextRunAt > Date.now()
  return isAhead && nextRunAt !== nextRunByClock(schedule)
}

function nextRunByClock({ spec, nextRunAt, lastRunAt = 0 }: Schedule): number {
  const now = Date.now()
  // After the clock was set back a little, the time of the last run comes again. The routine must not run a second time
  // then.
  const from = lastRunAt > now && lastRunAt < now + DAY_MS ? lastRunAt : now
  // On a journey to the east, the clock can skip the time of the routine. It should then run late, and not a day later.
  return computeNextRun(spec, Math.min(from, nextRunAt - DAY_MS / 2))
}
