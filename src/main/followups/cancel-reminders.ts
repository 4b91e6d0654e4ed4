// Once a matter is settled, its reminder would only be in the way.

import type { Schedule } from '../../shared/contract/bot-schedules.ts'
import { wordsToSay } from '../../shared/tasks/plain-reminder.ts'
import { deleteSchedule, listSchedules } from '../tasks/schedules/schedules.ts'
import { saysJust } from './same-matter.ts'

const reminders = () =>
  listSchedules().filter(({ spec, instruction }) => spec.kind === 'once' && wordsToSay(instruction) !== null)

/** The reminders that are still to come. Routines are left out: what is done today may have to be done again. */
export function comingReminders(): Schedule[] {
  return reminders().filter(({ enabled }) => enabled)
}

/**
 * The coming reminders that say just what is settled. One that was set since the user has said so (`at`) takes its place, or is for the
 * next time.
 */
export function needlessReminders(settled: readonly string[], at = Date.now()): Schedule[] {
  const tests = settled.map(saysJust)
  const ofThese = reminders().filter(({ instruction }) =>
    tests.some((isSame) => isSame(wordsToSay(instruction)!)),
  )
  return ofThese
    .filter(({ enabled, createdAt }) => enabled && createdAt <= at)
    .filter((reminder) => !ofThese.some(isBefore(reminder)))
}

/** Cancels these, and returns them. */
export function cancelReminders(settled: readonly string[], at?: number): Schedule[] {
  const needless = needlessReminders(settled, at)
  for (const { id } of needless) deleteSchedule(id)
  return needless
}

/**
 * Whether another reminder was already set for an earlier time: who has taken the pill of the morning still has to take that of the
 * evening. One that was set after the first has rung only puts that off.
 */
const isBefore =
  ({ createdAt, nextRunAt }: Schedule) =>
  (other: Schedule) =>
    createdAt < other.nextRunAt && other.nextRunAt < nextRunAt
