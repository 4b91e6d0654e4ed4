/*
 * Lists the scheduled tasks with those still to come on top and finished reminders below. A row
 * shows the task's name, when it runs next and, if it says more than the name, the instruction.
 * Clicking a row opens the task in the form through open-form.ts, while the buttons and the switch
 * act through known-schedules.ts, from whose store the list is drawn.
 */
import { CalendarClock, Folder, Play, Trash2 } from 'lucide-react'
import { useId } from 'react'
import type { Schedule } from '../../src/shared/contract/bot-schedules.ts'
import { taskName, taskNameNow } from '../../src/shared/tasks/plain-reminder.ts'
import { worksInFolder } from '../../src/shared/tasks/works-in-folder.ts'
import { useNow } from '../ui/behaviour/use-now.ts'
import { classes } from '../ui/classes.ts'
import { Toggle } from '../ui/fields/toggle.tsx'
import { IconButton } from '../ui/icon-button.tsx'
import { useLanguage } from '../ui/language.ts'
import { ListPlaceholder } from '../ui/list-placeholder.tsx'
import { ListRow } from '../ui/list-row.tsx'
import {
  loadSchedules,
  openScheduleFolder,
  removeSchedule,
  runSchedule,
  setScheduleEnabled,
  useSchedules,
} from './known-schedules.ts'
import { nextRunLabel, stateOf } from './next-run-label.ts'
import { openForm } from './open-form.ts'
import { Worker } from './task-worker.tsx'

const TEXTS = {
  en: {
    failed: "Couldn't load scheduled tasks.",
    nothing:
      'Let Ombrel schedule things — try telling her "remind me every morning at 9 to…", or tap New above and write one yourself.',
    edit: 'Open to edit',
    folder: 'Open its folder',
    run: 'Run once now',
    started: 'Running once now — the result lands in the chat',
    delete: 'Delete task',
    pause: 'Pause',
    enable: 'Enable',
  },
  zh: {
    failed: '定时任务加载失败。',
    nothing: '让 Ombrel 安排定时任务 — 试试对它说 “每天早上9点提醒我…”，或者点上面的「新建」自己写一个。',
    edit: '点开编辑',
    folder: '打开它的文件夹',
    run: '现在跑一次',
    started: '已开始跑一次，结果会出现在聊天里',
    delete: '删除',
    pause: '暂停',
    enable: '启用',
  },
}

export function ScheduleList() {
  const { items, hasFailed } = useSchedules()
  // One moment serves the whole list, so a reminder can't be sorted as missed while its label
  // still says that it will run.
  const now = useNow()
  const texts = TEXTS[useLanguage()]
  // Missing items mean that there is nothing to show yet, and hasFailed tells the placeholder
  // whether loading went wrong. An empty array is different: it loaded, and there are no tasks.
  if (!items) return <ListPlaceholder {...texts} hasFailed={hasFailed} onRetry={loadSchedules} />
  if (items.length === 0) {
    return (
      <div className="flex flex-col items-center gap-3 px-6 py-12 text-center text-muted">
        <CalendarClock size={24} aria-hidden />
        <p className="text-pretty">{texts.nothing}</p>
      </div>
    )
  }
  return (
    <ul className="-my-2">
      {withFinishedLast(items, now).map((task) => (
        <TaskRow key={task.id} task={task} now={now} />
      ))}
    </ul>
  )
}

/** Reminders stay in the list after they have rung or were missed. They come last, the newest of them first. */
function withFinishedLast(tasks: Schedule[], now: Date): Schedule[] {
  // Object.groupBy leaves out a group without members, hence the defaults. Within a group the
  // tasks keep the order they had in the store.
  const { toCome = [], over = [] } = Object.groupBy(tasks, (task) => (isOver(task, now) ? 'over' : 'toCome'))
  // Sorting in place is fine here, because groupBy has made new arrays and the store's own list
  // stays as it was. Subtracting in this order puts the later time first.
  return [...toCome, ...over.sort((one, other) => other.nextRunAt - one.nextRunAt)]
}

/**
 * Only a one-off that is switched off can be over. A repeating task that is off counts as paused
 * and stays among those to come.
 */
const isOver = (task: Schedule, now: Date) => ['done', 'missed'].includes(stateOf(task, now))

/** The words with which the instruction of a reminder usually begins. */
const OPENING = /^(?:remind (?:me|the user)|提醒(?:我|用户|你))[\s:：,，]*(?:(?:to|about|of|that)\s)?/i

/** Whether the instruction says more than the name. For most reminders both are the same, and the row shows only the name. */
function hasMoreToSay(task: Schedule): boolean {
  // Evens out the differences that don't count: the opening words, one full stop at the end, and
  // upper or lower case. "Remind me: Pay rent." becomes "pay rent", the same as the name "Pay
  // rent", so the row doesn't repeat it.
  const words = (text: string) =>
    text
      .replace(OPENING, '')
      .replace(/[.。]$/, '')
      .toLowerCase()
  // The name goes through the same steps, as it may also begin with "Remind me" or end in a full
  // stop.
  return words(task.instruction) !== words(taskName(task))
}

/**
 * The parent passes the time in, so that the name, the label and the switch of a row agree with
 * its place in the list.
 */
function TaskRow({ task, now }: { task: Schedule; now: Date }) {
  const { title, instruction, enabled } = task
  const language = useLanguage()
  const texts = TEXTS[language]
  // The buttons have the same labels in each row, so "Delete task" alone wouldn't tell a screen
  // reader which task is meant. This id lets them point to the name as their description.
  const titleId = useId()
  // The space for the switch keeps its width when a finished reminder has none, so the end of each
  // row takes up the same room. The instruction is cut after two lines; the form shows it in full.
  return (
    <ListRow
      title={texts.edit}
      onClick={() => openForm(task)}
      actions={
        <>
          {worksInFolder(task) && (
            <IconButton
              label={texts.folder}
              aria-describedby={titleId}
              icon={<Folder size={15} />}
              onClick={() => openScheduleFolder(task.id)}
            />
          )}
          <IconButton
            label={texts.run}
            aria-describedby={titleId}
            icon={<Play size={15} />}
            onClick={() => void runSchedule(task, texts.started)}
          />
          <IconButton
            label={texts.delete}
            aria-describedby={titleId}
            icon={<Trash2 size={15} />}
            onClick={() => void removeSchedule(task)}
          />
        </>
      }
      end={
        // A reminder that has rung can't be switched on again. It needs a new time, which the form sets.
        <span title={enabled ? texts.pause : texts.enable} className="mr-1 flex w-7.5">
          {!isOver(task, now) && (
            <Toggle label={title} checked={enabled} onChange={(isOn) => setScheduleEnabled(task, isOn)} />
          )}
        </span>
      }
    >
      <span
        id={titleId}
        className={classes('block truncate font-medium', enabled ? 'text-ink' : 'text-muted')}
      >
        {taskNameNow(task, now)}
      </span>
      <span className="block text-sm text-muted tabular-nums">{nextRunLabel(task, now, language)}</span>
      <Worker task={task} language={language} />
      {hasMoreToSay(task) && (
        <span className="mt-0.5 line-clamp-2 text-sm text-pretty wrap-anywhere text-faint">
          {instruction}
        </span>
      )}
    </ListRow>
  )
}
