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

/** Cancels the coming reminders that say just what the user has marked as done. */
export function cancelReminders(done: readonly string[]): void {
  const tests = done.map(saysJust)
  const ofThese = reminders().filter(({ instruction }) =>
    tests.some((isSame) => isSame(wordsToSay(instruction)!)),
  )
  const needless = ofThese.filter((one) => one.enabled && !ofThese.some(isBefore(one)))
  for (const { id } of needless) deleteSchedule(id)
}

/**
 * Whether another reminder was already set for an earlier time: who has taken the pill of the morning still has to take that of the
 * evening. One that was set after the first has rung only puts that off.
 */
const isBefore =
  ({ createdAt, nextRunAt }: Schedule) =>
  (other: Schedule) =>
    createdAt < other.nextRunAt && other.nextRunAt < nextRunAt
