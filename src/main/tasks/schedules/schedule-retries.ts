// Plans new tries of a task whose run failed because there was no network.

import type { Schedule } from '../../../shared/contract/schedules.ts'
import { changeSchedule, readSchedules } from './schedule-store.ts'

const SECOND_MS = 1000
const MINUTE_MS = 60 * SECOND_MS
/** How long to wait before each try. */
const WAITS_MS = [30 * SECOND_MS, MINUTE_MS, 2 * MINUTE_MS, 5 * MINUTE_MS, 5 * MINUTE_MS]

/**
 * Plans the next try of a task that was due at `dueAt`. Returns false when there is none: the task was deleted or
 * switched off, or has been tried often enough.
 */
export function requestRetry(id: string, dueAt?: number): boolean {
  const schedule = changeSchedule(id, (task) => planNextTry(task, dueAt))
  if (!schedule?.retryAt) return false
  const seconds = Math.round((schedule.retryAt - Date.now()) / SECOND_MS)
  console.log(`[schedules] ${id} offline — retry ${schedule.retryCount}/${WAITS_MS.length} in ${seconds}s`)
  return true
}

function planNextTry(schedule: Schedule, dueAt?: number): void {
  const { retryCount = 0, retryFromAt, lastRunAt, enabled, spec } = schedule
  const wait = WAITS_MS[retryCount]
  // A reminder is switched off by its own first run. A routine is only switched off by the user, perhaps while it was
  // running.
  const isUnwanted = !enabled && spec.kind !== 'once'
  if (!wait || isUnwanted) {
    clearRetries(schedule)
    return
  }
  schedule.retryCount = retryCount + 1
  schedule.retryAt = Date.now() + wait
  schedule.retryFromAt = retryFromAt ?? dueAt ?? lastRunAt ?? Date.now()
  delete schedule.begun
}

/** Records that the user got the result of a run, so that it isn't tried again. */
export function recordRunDelivered(id: string): void {
  const isTried = readSchedules().some((schedule) => schedule.id === id && schedule.retryFromAt)
  if (isTried) changeSchedule(id, clearRetries)
}

/** Removes everything about failed tries, so that the next run counts as a first try. */
export function clearRetries(schedule: Schedule): void {
  delete schedule.retryAt
  delete schedule.retryCount
  delete schedule.retryFromAt
  delete schedule.begun
}

const MOST_BEGUN = 3

/**
 * Whether Ombrel has ended several times while this task ran. The task may be the reason, and would end it at every
 * start.
 */
export function hasBeenCutOffTooOften({ begun = 0 }: Schedule): boolean {
  return begun >= MOST_BEGUN
}
