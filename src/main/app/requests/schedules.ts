/*
 * Turns what a page sends about schedules into calls of the schedule modules. Input is taken apart
 * with the helpers for untrusted values first, and changes made here are marked as coming from the
 * user.
 */
import type { ScheduleRequests } from '../../../shared/contract/schedules.ts'
import { reminderOf } from '../../../shared/tasks/plain-reminder.ts'
import { flag, record, text, trimmed } from '../../../shared/untrusted.ts'
import { BY_USER, setScheduleEnabled, updateSchedule } from '../../tasks/schedules/schedule-changes.ts'
import {
  createSchedule,
  deleteSchedule,
  listSchedules,
  restoreSchedule,
  runScheduleNow,
} from '../../tasks/schedules/schedules.ts'
import type { HandlersOf } from './handlers.ts'

export const scheduleHandlers: HandlersOf<ScheduleRequests> = {
  'bot:schedules': listSchedules,
  'bot:scheduleToggle': (input) => setScheduleEnabled(text(record(input).id), flag(record(input).enabled)),
  'bot:scheduleDelete': (id) => deleteSchedule(text(id)),
  'bot:scheduleRestore': restoreSchedule,
  'bot:scheduleCreate': (input) => {
    const { spec, runner, ...words } = record(input)
    const instruction = trimmed(words.instruction)
    // `||` also replaces an empty title: with the instruction 'Water plants\nBack garden' the
    // title becomes 'Water plants'. Splitting gives at least one element even for empty text, so
    // the `!` holds.
    const title = trimmed(words.title) || instruction.split('\n', 1)[0]!
    return createSchedule({
      title,
      instruction: instruction || reminderOf(title),
      spec,
      runner,
      origin: 'user',
      quotesOthers: false,
    })
  },
  'bot:scheduleUpdate': (input) => {
    const { title, instruction, spec, runner } = record(record(input).patch)
    // The patch is rebuilt from four named fields, so other keys that the page sends are dropped.
    return updateSchedule(text(record(input).id), { title, instruction, spec, runner }, BY_USER)
  },
  'bot:scheduleRunNow': (id) => runScheduleNow(text(id)),
}
