// Once a matter is settled, its reminder would only be in the way.

import type { Schedule } from '../../shared/contract/bot-schedules.ts'
import { taskNameNow, wordsToSay } from '../../shared/tasks/plain-reminder.ts'
import { deleteSchedule, listSchedules } from '../tasks/schedules/schedules.ts'
import { isSameMatterAs } from './same-matter.ts'

/** The reminders that are still to come. Routines are left out: what is done today may have to be done again. */
export function comingReminders(): Schedule[] {
  return listSchedules().filter(
    ({ spec, enabled, instruction }) => spec.kind === 'once' && enabled && wordsToSay(instruction) !== null,
  )
}

/** Cancels the coming reminders of these matters, and returns them. */
export function cancelReminders(settled: readonly string[]): Schedule[] {
  const tests = settled.map(isSameMatterAs)
  const needless = comingReminders().filter(
    (reminder) =>
      settled.includes(taskNameNow(reminder, new Date())) ||
      tests.some((isSame) => isSame(wordsToSay(reminder.instruction)!)),
  )
  for (const { id } of needless) deleteSchedule(id)
  return needless
}
