// The list of scheduled tasks, which several screens share, and what the user can do with a task in it.

import type { Schedule } from '../../src/shared/contract/bot-schedules.ts'
import { createKnownList } from '../app/known-list.ts'
import { showActionToast, showFailure } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'

const tasks = createKnownList<Schedule>({
  list: ombrel.bot.schedules,
  onChanged: ombrel.bot.onSchedulesChanged,
  restore: ombrel.bot.scheduleRestore,
})

export const useSchedules = tasks.use
export const followSchedules = tasks.follow
export const loadSchedules = tasks.load

const TEXTS = {
  en: {
    notSwitched: "Couldn't update the task",
    notStarted: "Couldn't start it",
    notOpened: "Couldn't open the folder",
    removal: {
      done: 'Task deleted',
      refused: "Couldn't delete",
      notRestored: "Couldn't bring the task back — try again.",
    },
  },
  zh: {
    notSwitched: '没改成，再试一次',
    notStarted: '没启动成，再试一次',
    notOpened: '文件夹没打开，再试一次',
    removal: {
      done: '已删除',
      refused: '没删掉，再试一次',
      notRestored: '没能恢复，再试一次',
    },
  },
}

/** Pauses a task, or lets it run again. */
export function setScheduleEnabled(task: Schedule, enabled: boolean): void {
  const request = ombrel.bot.scheduleToggle(task.id, enabled)
  void tasks.change(task, { ...task, enabled }, request, TEXTS[languageNow()].notSwitched)
}

export function removeSchedule(task: Schedule): Promise<void> {
  return tasks.remove(task, ombrel.bot.scheduleDelete(task.id), TEXTS[languageNow()].removal)
}

/** Runs a task once, now. The toast `started` is shown after the core has started it. */
export async function runSchedule({ id }: Pick<Schedule, 'id'>, started: string): Promise<void> {
  try {
    await ombrel.bot.scheduleRunNow(id)
    showActionToast(started)
  } catch (error) {
    showFailure(error, TEXTS[languageNow()].notStarted)
  }
}

/** Shows the folder in which agents carry out a task. */
export function openScheduleFolder(id: string): void {
  ombrel.bot.scheduleOpenFolder(id).catch((error) => showFailure(error, TEXTS[languageNow()].notOpened))
}
