// What is to be done about a scheduled task at a moment, and how the task then stands in its file.

import type { Schedule } from '../../shared/contract/schedules.ts'
import { computeNextRun } from '../tasks/schedules/next-run.ts'
import { forgetRetries } from '../tasks/schedules/schedule-retries.ts'

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS
/** What was due longer ago, while the computer was off, is left. */
const MISSED_GRACE_MS = 6 * HOUR_MS
const PUT_OFF_MS = 30 * MINUTE_MS
const LONGEST_WAIT_MS = 2 * HOUR_MS

export type Step = 'rest' | 'run' | 'putOff' | 'leave'

/** While the user `isBusy` in a meeting, nothing that can wait disturbs them. */
export function stepFor(schedule: Schedule, now: number, isBusy: boolean): Step {
  const { enabled, nextRunAt, deferredFromAt, spec } = schedule
  if (isRetryDue(schedule, now)) {
    const isPast = spec.kind !== 'once' && now - (schedule.retryFromAt ?? now) > MISSED_GRACE_MS
    return isPast ? 'leave' : isBusy ? 'rest' : 'run'
  }
  // What a meeting kept from the user comes as soon as that is over, and not only at the next half hour.
  const isDue = nextRunAt <= now || (deferredFromAt !== undefined && !isBusy)
  if (!enabled || !isDue) return 'rest'
  // A reminder that waited for the end of a meeting was not missed by the user: it was kept from them.
  const isOwed = spec.kind === 'once' && deferredFromAt !== undefined
  if (now - nextRunAt > MISSED_GRACE_MS && !isOwed) return 'leave'
  return isBusy && now - (deferredFromAt ?? now) < LONGEST_WAIT_MS ? 'putOff' : 'run'
}

/** A routine whose next run has come needs no other try of the one before. */
export function isRetryDue({ retryAt, nextRunAt, spec }: Schedule, now: number): boolean {
  return retryAt !== undefined && retryAt <= now && (spec.kind === 'once' || nextRunAt > now)
}

export function putOff(schedule: Schedule, now: number): void {
  schedule.deferredFromAt ??= now
  schedule.nextRunAt = now + PUT_OFF_MS
}

/**
 * Notes the run before it begins, so that it doesn't begin twice, together with a next try, which stands until the run
 * has reached the user: what a crash or a quit interrupts comes again after the next start.
 */
export function begin(schedule: Schedule, now: number): void {
  if (!isRetryDue(schedule, now)) {
    forgetRetries(schedule)
    schedule.retryFromAt = schedule.deferredFromAt ?? schedule.nextRunAt
    schedule.lastRunAt = now
    moveOn(schedule, now)
  }
  schedule.retryAt = now
  schedule.begun = (schedule.begun ?? 0) + 1
}

/** Lets a run go that nobody needs any more. */
export function leave(schedule: Schedule, now: number): void {
  forgetRetries(schedule)
  moveOn(schedule, now)
}

function moveOn(schedule: Schedule, now: number): void {
  delete schedule.deferredFromAt
  if (schedule.spec.kind === 'once') Object.assign(schedule, { enabled: false, endedAt: now })
  else schedule.nextRunAt = computeNextRun(schedule.spec, now)
}

/** When the task next needs a look; never for one that is switched off and done. */
export function nextAttentionAt({ enabled, nextRunAt, retryAt }: Schedule): number {
  return retryAt ?? (enabled ? nextRunAt : Number.POSITIVE_INFINITY)
}
