// The tools for scheduled tasks as they are: they list, run and delete them.

import type { Schedule } from '../../../../shared/contract/bot-schedules.ts'
import { dayAndTime } from '../../../../shared/dates/day-labels.ts'
import type { InterfaceLanguage, Texts } from '../../../../shared/interface-language.ts'
import { taskNameNow, wordsToSay } from '../../../../shared/tasks/plain-reminder.ts'
import { describeSpec } from '../../../../shared/tasks/timing-words.ts'
import { trimmed } from '../../../../shared/untrusted.ts'
import {
  deleteSchedule,
  findSchedule,
  listSchedules,
  runScheduleNow,
} from '../../../tasks/schedules/schedules.ts'
import { type Args, did, didNot, objectWith, type Tool, type WritingTool } from '../../tool.ts'
import { markStored } from '../../trust/others-words.ts'
import type { Turn } from '../../turn.ts'
import { taskOnCard, whenIs } from './schedule-on-card.ts'
import { readinessOf, workerOf } from './schedule-worker.ts'

export const NO_SUCH_TASK =
  'No scheduled task matches that id or title, or more than one does: list_scheduled_tasks shows them with their ids. If the user may mean one of several, ask which.'

/**
 * Finds a task by its id or title. The tool's answer shows the title to the model, and somebody else may have written it.
 */
export function findTask(wanted: unknown, turn: Turn): Schedule | null {
  const task = findSchedule(trimmed(wanted))
  if (task) markStored(turn, [task])
  return task
}

export const WHICH_TASK = { type: 'string', description: 'The task id, or its (partial) title' }

export const nameNow = (task: Schedule) => taskNameNow(task, new Date())

/** What the write gate has to know of every tool that changes, runs or deletes an existing task. */
export const ON_EXISTING_TASK = {
  writes: true,
  reaches: 'nobody',
  changes({ task }) {
    const { title = '', instruction = '' } = findSchedule(trimmed(task)) ?? {}
    return [title, wordsToSay(instruction) ?? ''].filter(Boolean).join('\n')
  },
  effect: () => 'rewrites',
  markCard: ({ task }, turn) => void findTask(task, turn),
} satisfies Partial<WritingTool>

/** Says how often the task comes: "No insulin reminder tomorrow" doesn't call for the end of a daily one. */
function deletionOf(args: Args): Texts {
  const task = findSchedule(trimmed(args.task))
  const often = (language: InterfaceLanguage) => (task ? ` (${whenIs(task.spec, language)[1]})` : '')
  return { en: `Delete a scheduled task${often('en')}`, zh: `删除定时任务${often('zh')}` }
}

export const cancelScheduledTask: Tool = {
  name: 'cancel_scheduled_task',
  description: 'Cancel (delete) a scheduled task by its id or title.',
  parameters: objectWith(['task'], { task: WHICH_TASK }),
  status: { en: 'Cancelling the task…', zh: '正在取消定时任务…' },
  ...ON_EXISTING_TASK,
  effect: () => 'removes',
  onCard: (call, language) => taskOnCard(deletionOf(call.args))(call, language),
  run(args, turn) {
    const task = findTask(args.task, turn)
    if (!task) return didNot(NO_SUCH_TASK)
    deleteSchedule(task.id)
    return did(`Cancelled "${nameNow(task)}" (${describeSpec(task.spec)}).`)
  },
}

export const runScheduledTask: Tool = {
  name: 'run_scheduled_task',
  description:
    "Run one scheduled task once, right now, without changing its schedule ('run it now', 'trigger it once', '先跑一次', '马上跑一个我看看'). It runs exactly as at its scheduled time as soon as this reply is finished, and its result arrives in the chat as its own message.",
  parameters: objectWith(['task'], { task: WHICH_TASK }),
  status: { en: 'Starting that task…', zh: '正在启动这个定时任务…' },
  ...ON_EXISTING_TASK,
  effect: () => 'closes',
  onCard: taskOnCard({ en: 'Run a scheduled task now', zh: '马上运行定时任务' }),
  async run(args, turn) {
    const task = findTask(args.task, turn)
    if (!task) return didNot(NO_SUCH_TASK)
    if (turn.occasion !== 'message') {
      return didNot(
        "This turn is itself a scheduled run, and a scheduled run does not start another one. Carry out this task's own instruction.",
      )
    }
    runScheduleNow(task.id)
    return did(
      `Started "${nameNow(task)}" (one extra run; its schedule is unchanged)${workerOf(task)}.${await readinessOf(task)} It starts as soon as this reply is finished and its result, if there is anything to tell, arrives as a separate message — tell the user it has started, and do not carry out the task yourself.`,
    )
  },
}

export const listScheduledTasks: Tool = {
  name: 'list_scheduled_tasks',
  description: "List the user's scheduled tasks with their next run times.",
  parameters: objectWith([], {}),
  status: { en: 'Checking your scheduled tasks…', zh: '正在查看定时任务…' },
  writes: false,
  run(_, turn) {
    const tasks = listSchedules().filter((task) => !hasRung(task))
    markStored(turn, tasks)
    return did(tasks.map(lineOf).join('\n') || 'No scheduled tasks.')
  },
}

/** Reminders that have rung are never deleted from the file, but the model needn't see them. */
const hasRung = ({ spec, enabled, lastRunAt }: Schedule) => spec.kind === 'once' && !enabled && lastRunAt

function lineOf(task: Schedule): string {
  const { id, spec, enabled, nextRunAt } = task
  // A one-time task that is switched off and has not run was missed, because Ombrel was closed at that time.
  const rest = spec.kind === 'once' ? 'missed' : 'paused'
  return `- ${nameNow(task)} — ${describeSpec(spec)}${workerOf(task)} — ${enabled ? `next ${dayAndTime(nextRunAt)}` : rest} (id: ${id})`
}
