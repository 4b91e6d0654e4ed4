// Stores what happens to the runs of scheduled tasks. The rules are in run-state.ts.

import { afterClockChange, afterFailure, MOST_RETRIES, withoutRetries } from './run-state.ts'
import { changeSchedule, readSchedules, storeSchedules } from './schedule-store.ts'

/**
 * Plans the next try of a task whose run has just failed. Returns false when there is none: the task was deleted or
 * switched off, or has been tried often enough.
 */
export function requestRetry(id: string): boolean {
  const schedule = changeSchedule(id, (task) => afterFailure(task, Date.now()))
  if (!schedule?.retryAt) return false
  const seconds = Math.round((schedule.retryAt - Date.now()) / 1000)
  console.log(`[schedules] ${id} offline — retry ${schedule.retryCount}/${MOST_RETRIES} in ${seconds}s`)
  return true
}

/** Records that the user got the result of a run, so that it isn't tried again. */
export function recordRunDelivered(id: string): void {
  const isTried = readSchedules().some((schedule) => schedule.id === id && schedule.retryFromAt)
  if (isTried) changeSchedule(id, withoutRetries)
}

/** Corrects the times of all tasks after the clock of the computer was changed or the user has travelled. */
export function adjustToClock(): void {
  noticeTimeZone()
  const now = Date.now()
  const schedules = readSchedules()
  const adjusted = schedules.map((schedule) => afterClockChange(schedule, now))
  if (adjusted.some((schedule, at) => schedule !== schedules[at])) storeSchedules(adjusted)
}

/**
 * Makes the runtime notice a new time zone. It asks the system for the time zone only once, and again whenever the
 * variable `TZ` is set or deleted. Users who travel would otherwise keep the time of the place where Ombrel was
 * started.
 */
function noticeTimeZone(): void {
  if (!process.env.TZ) delete process.env.TZ
}
