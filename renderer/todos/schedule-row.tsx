import { Pause, Play, StepForward, Trash2 } from 'lucide-react'
import { useId } from 'react'
import type { Schedule } from '../../src/shared/contract/schedules.ts'
import { taskName } from '../../src/shared/tasks/plain-reminder.ts'
import { removeSchedule, runSchedule, setScheduleEnabled } from '../schedules/known-schedules.ts'
import { classes } from '../ui/classes.ts'
import { IconButton } from '../ui/icon-button.tsx'
import { openTask } from './edit-task.tsx'
import { timingLine, wasMissed } from './schedule-words.ts'

/** A reminder or routine in its list. A click opens it. A routine can also be paused, or run once now. */
export function ScheduleRow({ task, now }: { task: Schedule; now: Date }) {
  const { spec, enabled } = task
  const titleId = useId()
  const isMissed = wasMissed(task, now)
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
        title="Open to edit"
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
          {taskName(task)}
        </span>
        <span
          className={classes(
            'block text-sm tabular-nums',
            isMissed ? 'text-danger' : isOff ? 'text-faint' : 'text-muted',
          )}
        >
          {timingLine(task, now)}
        </span>
      </button>
      <span className="-mr-1.5 flex shrink-0 opacity-0 group-focus-within:opacity-100 group-hover:opacity-100">
        {spec.kind !== 'once' && <RoutineButtons task={task} titleId={titleId} />}
        <IconButton
          label="Delete"
          aria-describedby={titleId}
          icon={<Trash2 size={15} />}
          onClick={() => void removeSchedule(task)}
        />
      </span>
    </li>
  )
}

function RoutineButtons({ task, titleId }: { task: Schedule; titleId: string }) {
  const { title, enabled } = task
  return (
    <>
      {enabled && (
        <IconButton
          label="Run now"
          aria-describedby={titleId}
          icon={<Play size={15} />}
          onClick={() => void runSchedule(task, `Running "${title}" now — the result lands in Chat.`)}
        />
      )}
      <IconButton
        label={enabled ? 'Pause' : 'Resume'}
        aria-describedby={titleId}
        icon={enabled ? <Pause size={15} /> : <StepForward size={15} />}
        onClick={() => setScheduleEnabled(task, !enabled)}
      />
    </>
  )
}
