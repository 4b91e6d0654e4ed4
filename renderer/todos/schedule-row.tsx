/*
 * Shows one scheduled task as a list row: a wide button with its name and timing, and icon buttons
 * that act on it. The row keeps no state of its own. Each click hands the task to a function from
 * another module, and the row draws whatever task and time its parent passes next. Missed,
 * switched-off and active tasks differ in colour, and tasks that run once get only the delete
 * button.
 */
import { Pause, Play, StepForward, Trash2 } from 'lucide-react'
import { useId } from 'react'
import type { Schedule } from '../../src/shared/contract/bot-schedules.ts'
import { taskNameNow } from '../../src/shared/tasks/plain-reminder.ts'
import { removeSchedule, runSchedule, setScheduleEnabled } from '../schedules/known-schedules.ts'
import { classes } from '../ui/classes.ts'
import { IconButton } from '../ui/icon-button.tsx'
import { useLanguage } from '../ui/language.ts'
import { openTask } from './edit-task.tsx'
import { timingLine, wasMissed } from './schedule-words.ts'

const TEXTS = {
  en: {
    edit: 'Open to edit',
    delete: 'Delete',
    run: 'Run now',
    running: (title: string) => `Running "${title}" now — the result lands in Chat.`,
    pause: 'Pause',
    resume: 'Resume',
  },
  zh: {
    edit: '点开编辑',
    delete: '删除',
    run: '现在跑一次',
    running: (title: string) => `「${title}」已开始，结果会出现在聊天里。`,
    pause: '暂停',
    resume: '继续',
  },
}

/** A reminder or routine in its list. A click opens it. A routine can also be paused, or run once now. */
export function ScheduleRow({ task, now }: { task: Schedule; now: Date }) {
  const { spec, enabled } = task
  const language = useLanguage()
  const texts = TEXTS[language]
  // The icon buttons point to the title by this id, so a screen reader can tell which task
  // "Delete" or "Pause" belongs to. useId keeps it distinct for each row.
  const titleId = useId()
  const isMissed = wasMissed(task, now)
  // A missed reminder can be disabled too. Without the second condition, it would be struck
  // through like a paused task.
  const isOff = !enabled && !isMissed
  return (
    <li
      tabIndex={-1}
      className={classes(
        'group relative flex items-center gap-3 border-t border-line py-2 outline-none first:border-t-0',
        'before:pointer-events-none before:absolute before:-inset-x-3 before:inset-y-0.5 before:rounded-lg before:outline-ink/55 focus-visible:before:outline-2',
      )}
    >
      <button
        type="button"
        title={texts.edit}
        onClick={() => openTask(task)}
        className="min-w-0 flex-1 rounded-md text-left"
      >
        <span
          id={titleId}
          className={classes(
            'block text-pretty wrap-anywhere',
            isOff ? 'text-faint line-through' : 'text-ink',
          )}
        >
          {taskNameNow(task, now)}
        </span>
        <span
          className={classes(
            'block text-sm tabular-nums',
            isMissed ? 'text-danger' : isOff ? 'text-faint' : 'text-muted',
          )}
        >
          {timingLine(task, now, language)}
        </span>
      </button>
      <span className="-mr-1.5 flex shrink-0 opacity-0 group-focus-within:opacity-100 group-hover:opacity-100">
        {spec.kind !== 'once' && <RoutineButtons task={task} titleId={titleId} />}
        <IconButton
          label={texts.delete}
          aria-describedby={titleId}
          icon={<Trash2 size={15} />}
          onClick={() => void removeSchedule(task)}
        />
      </span>
    </li>
  )
}

/**
 * Run now is offered only while the routine is enabled. The other button passes the opposite of
 * `enabled`: when that is true, it reads "Pause" and passes false.
 */
function RoutineButtons({ task, titleId }: { task: Schedule; titleId: string }) {
  // The message about a run quotes the stored title, whereas the row shows the name it gets from
  // taskNameNow.
  const { title, enabled } = task
  const texts = TEXTS[useLanguage()]
  return (
    <>
      {enabled && (
        <IconButton
          label={texts.run}
          aria-describedby={titleId}
          icon={<Play size={15} />}
          onClick={() => void runSchedule(task, texts.running(title))}
        />
      )}
      <IconButton
        label={enabled ? texts.pause : texts.resume}
        aria-describedby={titleId}
        icon={enabled ? <Pause size={15} /> : <StepForward size={15} />}
        onClick={() => setScheduleEnabled(task, !enabled)}
      />
    </>
  )
}
