// What the user has done may stand in several places. This module finds it, and cancels the reminders that are no longer needed.

import type { Schedule } from '../../../shared/contract/bot-schedules.ts'
import type { OpenAction } from '../../../shared/contract/meetings.ts'
import { wordsToSay } from '../../../shared/tasks/plain-reminder.ts'
import { mentions } from '../../../shared/words/terms.ts'
import { theOneCalled } from '../../../shared/words/the-one-called.ts'
import { isSameMatterAs } from '../../followups/same-matter.ts'
import { lineNow, listActionItems } from '../../tasks/action-items.ts'
import { deleteSchedule, listSchedules } from '../../tasks/schedules/schedules.ts'
import { markStored } from '../trust/others-words.ts'
import type { Turn } from '../turn.ts'
import { nameNow } from './schedules/existing-tasks.ts'
import { describeSpec } from './schedules/schedule-timing.ts'

const MEETINGS = 40

/** Returns the open action item that these words mean, or null if that isn't clear. */
export async function findOpenAction(words: string): Promise<OpenAction | null> {
  const open = (await listActionItems(MEETINGS)).filter(({ done }) => !done)
  const nameOf = ({ text, startedAt }: OpenAction) => lineNow(text, startedAt)
  return theOneCalled(words, open, { nameOf, isAlike: [isSameMatterAs(words), mentions(words)] })
}

const isReminder = ({ spec, enabled, instruction }: Schedule) =>
  spec.kind === 'once' && enabled && wordsToSay(instruction) !== null

/** Returns the coming reminder that these words mean, or null if that isn't clear. */
export function findReminder(words: string): Schedule | null {
  return theOneCalled(words, listSchedules().filter(isReminder), {
    nameOf: nameNow,
    isAlike: [isSameMatterAs(words)],
  })
}

/** Cancels the coming reminders of what is done, and returns what the model has to know about that. */
export function cancelReminders(done: readonly string[], turn: Turn): string {
  const tests = done.map(isSameMatterAs)
  const isDone = (task: Schedule) =>
    done.includes(nameNow(task)) || tests.some((isSame) => isSame(wordsToSay(task.instruction)!))
  const needless = listSchedules().filter((task) => isReminder(task) && isDone(task))
  markStored(turn, needless)
  for (const { id } of needless) deleteSchedule(id)
  return needless
    .map((task) => ` Cancelled its reminder "${nameNow(task)}" (${describeSpec(task.spec)}).`)
    .join('')
}
