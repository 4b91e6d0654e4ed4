// A task that found no network is tried again, at growing distances and not for ever.

import type { Schedule } from '../../../shared/contract/schedules.ts'
import { changeSchedule, readSchedules } from './schedule-store.ts'

const SECOND_MS = 1000
const MINUTE_MS = 60 * SECOND_MS
const LADDER_MS = [30 * SECOND_MS, MINUTE_MS, 2 * MINUTE_MS, 5 * MINUTE_MS, 5 * MINUTE_MS]

/**
 * Sets the next try of a task that was due at `dueAt`; false when it is gone, switched off or has been tried often enough.
 */
export function requestRetry(id: string, dueAt?: number): boolean {
  const schedule = changeSchedule(id, (task) => climb(task, dueAt))
  if (!schedule?.retryAt) return false
  const seconds = Math.round((schedule.retryAt - Date.now()) / SECOND_MS)
  console.log(`[schedules] ${id} offline — retry ${schedule.retryCount}/${LADDER_MS.length} in ${seconds}s`)
  return true
}

function climb(schedule: Schedule, dueAt?: number): void {
  const { retryCount = 0, retryFromAt, lastRunAt, enabled, spec } = schedule
  const wait = LADDER_MS[retryCount]
  // A reminder is switched off by its first run; a routine only by the user, maybe while it ran.
  const isUnwanted = !enabled && spec.kind !== 'once'
  if (!wait || isUnwanted) {
    forgetRetries(schedule)
    return
  }
  schedule.retryCount = retryCount + 1
  schedule.retryAt = Date.now() + wait
  schedule.retryFromAt = retryFromAt ?? dueAt ?? lastRunAt ?? Date.now()
  delete schedule.begun
}

/** What a task was run for has reached the user: no further try is needed. */
export function recordFireDelivered(id: string): void {
  const isTried = readSchedules().some((schedule) => schedule.id === id && schedule.retryFromAt)
  if (isTried) changeSchedule(id, forgetRetries)
}

/** The next run of the task is a first try again. */
export function forgetRetries(schedule: Schedule): void {
  delete schedule.retryAt
  delete schedule.retryCount
  delete schedule.retryFromAt
  delete schedule.begun
}

const MOST_BEGUN = 3

/** It may well be what ends Ombrel, and would do so at every start. */
export function hasBeenCutOffTooOften({ begun = 0 }: Schedule): boolean {
  return begun >= MOST_BEGUN
}
