// When a scheduled task is due, and what its record says after each thing that can happen to it. Everything that writes
// `enabled`, `nextRunAt`, `lastRunAt`, `endedAt`, `deferredFromAt`, `retryAt`, `retryCount`, `retryFromAt` or `begun` is
// here. These functions only calculate: they return a new record and store nothing.

import type { Schedule, ScheduleSpec } from '../../../shared/contract/bot-schedules.ts'
import { dayOf } from '../../../shared/dates/days.ts'
import { isPlainReminder } from '../../../shared/tasks/plain-reminder.ts'
import { computeNextRun } from './next-run.ts'

const SECOND_MS = 1000
const MINUTE_MS = 60 * SECOND_MS
const HOUR_MS = 60 * MINUTE_MS
const DAY_MS = 24 * HOUR_MS
/** A run that was missed, because the computer was off, is made up for within this time. */
export const MISSED_GRACE_MS = 6 * HOUR_MS
const PUT_OFF_MS = 30 * MINUTE_MS
/** A task runs after this time even if the meeting goes on. */
const LONGEST_WAIT_MS = 2 * HOUR_MS
/** How long to wait before each new try of a run that failed because there was no network. */
const RETRY_WAITS_MS = [30 * SECOND_MS, MINUTE_MS, 2 * MINUTE_MS, 5 * MINUTE_MS, 5 * MINUTE_MS]
export const MOST_RETRIES = RETRY_WAITS_MS.length
const MOST_BEGUN = 3

export type Step = 'wait' | 'run' | 'putOff' | 'skip'

/** What to do with a task now. `isInMeeting` says that the user is in a meeting, where nothing should disturb them. */
export function stepFor(stored: Schedule, now: number, isInMeeting: boolean): Step {
  const task = withNewestRun(stored, now)
  const { enabled, nextRunAt, deferredFromAt } = task
  // Whoever wants to be reminded at 11:45 has to leave then, meeting or not. The banner makes no sound.
  const isBusy = isInMeeting && !isPlainReminder(task.instruction)
  const isRetry = isRetryDue(task, now)
  // A task that was put off because of a meeting runs as soon as that is over, even before `nextRunAt`.
  const isDue = nextRunAt <= now || (deferredFromAt !== undefined && !isBusy)
  if (!isRetry && !(enabled && isDue)) return 'wait'
  if (isTooLate(task, now)) return 'skip'
  if (!isBusy) return 'run'
  if (isRetry) return 'wait'
  return now - (deferredFromAt ?? now) < LONGEST_WAIT_MS ? 'putOff' : 'run'
}

function isTooLate(task: Schedule, now: number): boolean {
  const { spec, instruction, nextRunAt, deferredFromAt, retryFromAt } = task
  const isRetry = isRetryDue(task, now)
  const dueAt = isRetry ? (retryFromAt ?? now) : nextRunAt
  if (now - dueAt <= MISSED_GRACE_MS) return false
  // A late reminder says when it was due, so it is better than none, unless it soon comes again anyway.
  if (isPlainReminder(instruction)) {
    return spec.kind !== 'once' && computeNextRun(spec, now) - now < MISSED_GRACE_MS
  }
  // However late it is, the user still needs a one-time task that Ombrel itself has put off or begun.
  return !(spec.kind === 'once' && (isRetry || deferredFromAt !== undefined))
}

/** A task runs at least once in this time. */
const LONGEST_INTERVAL_MS = 366 * DAY_MS

/** Of several runs that a routine has missed, because the computer was off, only the newest counts. */
function withNewestRun(task: Schedule, now: number): Schedule {
  const { spec, nextRunAt } = task
  if (spec.kind === 'once' || nextRunAt > now) return task
  let newest = nextRunAt
  let next = computeNextRun(spec, Math.max(nextRunAt, now - LONGEST_INTERVAL_MS))
  while (next <= now) {
    newest = next
    next = computeNextRun(spec, next)
  }
  return newest === nextRunAt ? task : { ...without(task, 'deferredFromAt'), nextRunAt: newest }
}

/** What the run that is due now has to know about the task: only a retry is told about earlier tries. */
export function taskToRun(stored: Schedule, now: number): Schedule {
  const task = withNewestRun(stored, now)
  return isRetryDue(task, now) ? task : withoutRetries(task)
}

/** The same for a run that the user starts by hand, which is neither late nor repeated. */
export function taskToRunByHand(task: Schedule, now: number): Schedule {
  return { ...without(task, 'deferredFromAt', ...RETRY), nextRunAt: now }
}

/** A delay that nobody has to be told about. */
const SMALL_DELAY_MS = 2 * MINUTE_MS

/** When a task that runs now was due, if it comes so late that the user should know. */
export function lateSince({ retryFromAt, deferredFromAt, nextRunAt }: Schedule, now: number): number | null {
  const dueAt = retryFromAt ?? deferredFromAt ?? nextRunAt
  return now - dueAt > SMALL_DELAY_MS ? dueAt : null
}

/** Whether a run is due that failed or was cut off before. A routine doesn't retry a run once the next one is due. */
function isRetryDue({ retryAt, nextRunAt, spec }: Schedule, now: number): boolean {
  return retryAt !== undefined && retryAt <= now && (spec.kind === 'once' || nextRunAt > now)
}

/** When the task must be checked next: never if it is switched off and has no retry. */
export function nextCheckAt({ enabled, nextRunAt, retryAt }: Schedule): number {
  return retryAt ?? (enabled ? nextRunAt : Number.POSITIVE_INFINITY)
}

/**
 * Whether Ombrel has ended several times while this task ran. The task may be the reason, and would end it at every
 * start.
 */
export function hasBeenCutOffTooOften({ begun = 0 }: Schedule): boolean {
  return begun >= MOST_BEGUN
}

/** What the record of a new task says. */
export function afterCreation(spec: ScheduleSpec, now: number) {
  return { spec, enabled: true, nextRunAt: computeNextRun(spec, now) }
}

export function afterNewTimes(task: Schedule, spec: ScheduleSpec, now: number): Schedule {
  // A reminder switches itself off when it has come. With a new time, it is needed again.
  const isNeededAgain = spec.kind === 'once' || task.spec.kind === 'once'
  const enabled = task.enabled || isNeededAgain
  return { ...without(task, 'deferredFromAt', 'endedAt', ...RETRY), ...afterCreation(spec, now), enabled }
}

export function afterPause(task: Schedule): Schedule {
  return { ...without(task, 'endedAt', ...RETRY), enabled: false }
}

/** A routine that is switched on goes on with its next regular run. */
export function afterResume(task: Schedule, now: number): Schedule {
  if (task.enabled) return task
  const resumed = { ...without(task, 'endedAt'), enabled: true }
  return task.spec.kind === 'once' ? resumed : afterRun(resumed, now)
}

/** For a task that was deleted and is restored. Runs that were due in the meantime are skipped. */
export function afterRestore(task: Schedule, now: number): Schedule {
  const restored = task.retryAt && task.retryAt <= now ? withoutRetries(task) : task
  if (task.nextRunAt > now) return restored
  // A reminder whose time has passed is switched off but stays in the list, where the user can give it another time.
  if (task.spec.kind === 'once') return { ...without(restored, 'deferredFromAt'), enabled: false }
  return afterRun(restored, now)
}

/** For a task that is due while the user is in a meeting. */
export function afterPutOff(stored: Schedule, now: number): Schedule {
  const task = withNewestRun(stored, now)
  return { ...task, deferredFromAt: task.deferredFromAt ?? now, nextRunAt: now + PUT_OFF_MS }
}

/**
 * A run is recorded before it begins, so that it doesn't begin twice. A retry is recorded with it, and is only removed
 * once the user has got the result. So a run that a crash or a quit interrupts is repeated after the next start.
 */
export function afterBegin(stored: Schedule, now: number): Schedule {
  const task = withNewestRun(stored, now)
  const { deferredFromAt, nextRunAt } = task
  const run = isRetryDue(task, now)
    ? task
    : { ...afterRun(withoutRetries(task), now), retryFromAt: deferredFromAt ?? nextRunAt, lastRunAt: now }
  return { ...run, retryAt: now, begun: (run.begun ?? 0) + 1 }
}

/** For a run that comes too late to be useful. */
export function afterMiss(task: Schedule, now: number): Schedule {
  return afterRun(withoutRetries(task), now)
}

function afterRun(task: Schedule, now: number): Schedule {
  const { spec } = task
  const rest = without(task, 'deferredFromAt')
  if (spec.kind === 'once') return { ...rest, enabled: false, endedAt: now }
  return { ...rest, nextRunAt: computeNextRun(spec, now) }
}

/**
 * For a run that had no network. Plans the next try, unless the task was switched off or has been tried often enough.
 */
export function afterFailure(task: Schedule, now: number): Schedule {
  const { retryCount = 0, retryFromAt = now, enabled, spec } = task
  const wait = RETRY_WAITS_MS[retryCount]
  // A reminder is switched off by its own first run. A routine is only switched off by the user, perhaps while it was
  // running.
  const isUnwanted = !enabled && spec.kind !== 'once'
  if (!wait || isUnwanted) return withoutRetries(task)
  return {
    ...without(task, 'begun'),
    retryCount: retryCount + 1,
    retryAt: now + wait,
    retryFromAt,
  }
}

const RETRY = ['retryAt', 'retryCount', 'retryFromAt', 'begun'] as const

/** Removes everything about earlier tries: the user has got the result, or the next run counts as a first try. */
export function withoutRetries(task: Schedule): Schedule {
  return without(task, ...RETRY)
}

/** Computers often correct their clock by some seconds. Smaller changes than this don't make a reminder come twice. */
const SMALL_CORRECTION_MS = 10 * MINUTE_MS

/**
 * Corrects a task after the clock of the computer was changed or the user has travelled. Routines run at a time of day,
 * so their next run has to be worked out again. A reminder that came too early, because the clock was fast, comes again
 * at its real time. Returns the same record when nothing changes.
 */
export function afterClockChange(stored: Schedule, now: number): Schedule {
  const task = withFirstDay(stored)
  if (wasTooEarly(task, now)) {
    return {
      ...without(task, 'lastRunAt', 'endedAt', 'deferredFromAt', ...RETRY),
      ...afterCreation(task.spec, now),
    }
  }
  const { enabled, deferredFromAt, nextRunAt } = task
  const isAhead = enabled && !deferredFromAt && nextRunAt > now
  const byClock = isAhead ? nextRunByClock(task, now) : nextRunAt
  return byClock === nextRunAt ? task : { ...task, nextRunAt: byClock }
}

/** Older records only have a moment, whose day is another one in other time zones. */
function withFirstDay(task: Schedule): Schedule {
  const { spec } = task
  if (spec.kind !== 'every' || spec.firstDay) return task
  return { ...task, spec: { ...spec, firstDay: dayOf(spec.anchor) } }
}

/** Whether a reminder has ended or was postponed at a time that, by the corrected clock, is still to come. */
function wasTooEarly({ spec, enabled, endedAt = 0, deferredFromAt = 0 }: Schedule, now: number): boolean {
  const isToCome = spec.kind === 'once' && spec.at > now + SMALL_CORRECTION_MS
  return isToCome && (enabled ? deferredFromAt : endedAt) > now
}

function nextRunByClock({ spec, nextRunAt, lastRunAt = 0 }: Schedule, now: number): number {
  // After the clock was set back a little, the time of the last run comes again. The routine must not run a second time
  // then.
  // On a journey to the east, the clock can skip the time of the routine. It should then run late, and not a day or a
  // month later. What runs daily must not run twice on one day after a journey to the west.
  const isDaily = spec.kind === 'daily' || (spec.kind === 'every' && spec.n === 1)
  // A flight to the west can repeat the day of a weekly report.
  const restsUntil = lastRunAt + (isDaily ? 0 : DAY_MS)
  const from = restsUntil > now && lastRunAt < now + DAY_MS ? restsUntil : now
  return computeNextRun(spec, Math.min(from, nextRunAt - (isDaily ? 12 : 20) * HOUR_MS))
}

type Absent = 'lastRunAt' | 'endedAt' | 'deferredFromAt' | (typeof RETRY)[number]

function without(task: Schedule, ...fields: Absent[]): Schedule {
  const rest = { ...task }
  for (const field of fields) delete rest[field]
  return rest
}
