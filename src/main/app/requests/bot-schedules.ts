/*
 * Answers the requests about scheduled tasks. The handlers pick the known fields out of what a
 * page sends and leave the work to the schedule functions. `spec`, `runner` and `workspaceId` are
 * handed on as they came, with their types still unknown.
 */
import { desktop } from '../../../platform/desktop.ts'
import type { BotScheduleRequests } from '../../../shared/contract/bot-schedules.ts'
import { reminderOf } from '../../../shared/tasks/plain-reminder.ts'
import { worksInFolder } from '../../../shared/tasks/works-in-folder.ts'
import { flag, record, text, trimmed } from '../../../shared/untrusted.ts'
import { ErrorForUser } from '../../foundation/error-for-user.ts'
import { BY_USER, setScheduleEnabled, updateSchedule } from '../../tasks/schedules/schedule-changes.ts'
import { readSchedules } from '../../tasks/schedules/schedule-store.ts'
import {
  createSchedule,
  deleteSchedule,
  listSchedules,
  NO_SUCH_TASK,
  restoreSchedule,
  runScheduleNow,
} from '../../tasks/schedules/schedules.ts'
import { folderOfSchedule } from '../../workspaces/schedule-folder.ts'
import type { HandlersOf } from './handlers.ts'

export const botScheduleHandlers: HandlersOf<BotScheduleRequests> = {
  'bot:schedules': listSchedules,
  'bot:scheduleToggle': (input) => setScheduleEnabled(text(record(input).id), flag(record(input).enabled)),
  'bot:scheduleDelete': (id) => deleteSchedule(text(id)),
  'bot:scheduleRestore': restoreSchedule,
  'bot:scheduleCreate': (input) => {
    const { spec, runner, workspaceId, ...words } = record(input)
    const instruction = trimmed(words.instruction)
    // Without a title, the first line of the instruction serves: "Call Ann\nabout the plan" gives
    // "Call Ann". The other way round, a title without an instruction gets its instruction from
    // `reminderOf`. Splitting an empty text still gives one entry, so the index is valid.
    const title = trimmed(words.title) || instruction.split('\n', 1)[0]!
    return createSchedule({
      title,
      instruction: instruction || reminderOf(title),
      spec,
      runner,
      workspaceId,
      origin: 'user',
      quotesOthers: false,
    })
  },
  'bot:scheduleUpdate': (input) => {
    // Only these five fields of the patch go on, so a page can't change others, such as `origin`,
    // this way.
    const { title, instruction, spec, runner, workspaceId } = record(record(input).patch)
    return updateSchedule(text(record(input).id), { title, instruction, spec, runner, workspaceId }, BY_USER)
  },
  'bot:scheduleOpenFolder': (id) => {
    const schedule = readSchedules().find((task) => task.id === text(id))
    // The page may still list a task that is gone by now, so the user gets a message.
    if (!schedule) throw new ErrorForUser(NO_SUCH_TASK)
    // For a task that doesn't work in a folder, nothing is shown and no error is raised.
    if (worksInFolder(schedule)) desktop.open.reveal(folderOfSchedule(schedule).path)
  },
  'bot:scheduleRunNow': (id) => runScheduleNow(text(id)),
}
