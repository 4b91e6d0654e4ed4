// The rules for when a scheduled task runs, waits, is put off or is skipped, and what its stored record says afterwards.

import type { Schedule } from '../../shared/contract/schedules.ts'
import { computeNextRun } from '../tasks/schedules/next-run.ts'
import { clearRetries } from '../tasks/schedules/schedule-retries.ts'

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS
/** A run that was missed, because the computer was off, is made up for within this time. */
export const MISSED_GRACE_MS = 6 * HOUR_MS
const PUT_OFF_MS = 30 * MINUTE_MS
/** A task runs after this time even if the meeting goes on. */
const LONGEST_WAIT_MS = 2 * HOUR_MS

export type Step = 'wait' | 'run' | 'putOff' | 'skip'

/** What to do with a task now. `isBusy` says that the user is in a meeting, where nothing should disturb them. */
export function stepFor(schedule: Schedule, now: number, isBusy: boolean): Step {
  const { enabled, nextRunAt, deferredFromAt, spec } = schedule
  if (isRetryDue(schedule, now)) {
    const isPast = spec.kind !== 'once' && now - (schedule.retryFromAt ?? now) > MISSED_GRACE_MS
    return isPast ? 'skip' : isBusy ? 'wait' : 'run'
  }
  // A task that was put off because of a meeting runs as soon as that is over, even before `nextRunAt`.
  const isDue = nextRunAt <= now || (deferredFromAt !== undefined && !isBusy)
  if (!enabled || !isDue) return 'wait'
  // However late it is, the user still needs a one-time task that Ombrel itself has put off.
  const isOwed = spec.kind === 'once' && deferredFromAt !== undefined
  if (now - nextRunAt > MISSED_GRACE_MS && !isOwed) return 'skip'
  return isBusy && now - (deferredFromAt ?? now) < LONGEST_WAIT_MS ? 'putOff' : 'run'
}

/** Whether a run is due that failed or was cut off before. A routine doesn't retry a run once the next one is due. */
export function isRetryDue({ retryAt, nextRunAt, spec }: Schedule, now: number): boolean {
  return retryAt !== undefined && retryAt <= now && (spec.kind === 'once' || nextRunAt > now)
}

export function putOff(schedule: Schedule, now: number): void {
  schedule.deferredFromAt ??= now
  schedule.nextRunAt = now + PUT_OFF_MS
}

/**
 * Records a run before it begins, so that it doesn't begin twice. A retry is recorded with it, and is only removed once
 * the user has got the result. So a run that a crash or a quit interrupts is repeated after the next start.
 */
export function recordBegin(schedule: Schedule, now: number): void {
  if (!isRetryDue(schedule, now)) {
    clearRetries(schedule)
    schedule.retryFromAt = schedule.deferredFromAt ?? schedule.nextRunAt
    schedule.lastRunAt = now
    setNextRun(schedule, now)
  }
  schedule.retryAt = now
  schedule.begun = (schedule.begun ?? 0) + 1
}

/** Skips a run that comes too late to be useful. */
export function skipRun(schedule: Schedule, now: number): void {
  clearRetries(schedule)
  setNextRun(schedule, now)
}

function setNextRun(schedule: Schedule, now: number): void {
  delete schedule.deferredFromAt
  if (schedule.spec.kind === 'once') Object.assign(schedule, { enabled: false, endedAt: now })
  else schedule.nextRunAt = computeNextRun(schedule.spec, now)
}

/** When the task must be checked next: never if it is switched off and has no retry. */
export function nextCheckAt({ enabled, nextRunAt, retryAt }: Schedule): number {
  return retryAt ?? (enabled ? nextRunAt : Number.POSITIVE_INFINITY)
}
