// The scheduled tasks, for every screen that lists them.

import type { Schedule } from '../../src/shared/contract/schedules.ts'
import { createKnownList } from '../app/known-list.ts'
import { showActionToast, showFailure } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'

const tasks = createKnownList<Schedule>({
  list: ombrel.bot.schedules,
  onChanged: ombrel.bot.onSchedulesChanged,
  restore: ombrel.bot.scheduleRestore,
})

export const useSchedules = tasks.use
export const followSchedules = tasks.follow
export const loadSchedules = tasks.load

/** Pauses a task, or lets it run again. */
export function switchSchedule(task: Schedule, enabled: boolean): void {
  const request = ombrel.bot.scheduleToggle(task.id, enabled)
  void tasks.change(task, { ...task, enabled }, request, "Couldn't update the task")
}

export function removeSchedule(task: Schedule): Promise<void> {
  return tasks.remove(task, ombrel.bot.scheduleDelete(task.id), {
    done: 'Task deleted',
    refused: "Couldn't delete",
    notRestored: "Couldn't bring the task back — try again.",
  })
}

/** Runs a task once more, now; `started` is said once the core has agreed to it. */
export async function runSchedule(task: Schedule, started: string): Promise<void> {
  try {
    await ombrel.bot.scheduleRunNow(task.id)
    showActionToast(started)
  } catch (error) {
    showFailure(error, "Couldn't start it")
  }
}
