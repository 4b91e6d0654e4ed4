import { AlarmClock, Plus, Repeat } from 'lucide-react'
import { useRef } from 'react'
import { useApp } from '../app/store.ts'
import { loadSchedules, useSchedules } from '../schedules/known-schedules.ts'
import { useNow } from '../ui/behaviour/use-now.ts'
import { Button } from '../ui/button.tsx'
import { ListFailure } from '../ui/list-failure.tsx'
import { Skeleton } from '../ui/skeleton.tsx'
import { Section } from '../ui/titled-section.tsx'
import { type Kind, toggleForm, useAddForm } from './add-form.ts'
import { AddSchedule } from './add-schedule.tsx'
import { ScheduleRow } from './schedule-row.tsx'
import { reminders, routines } from './schedule-words.ts'

const SECTIONS = {
  reminder: {
    label: 'Reminders',
    Icon: AlarmClock,
    hint: 'One-time — gone once they fire.',
    nothing: 'No reminders yet — tell Ombrel “remind me to pay rent at 9 tomorrow” and it lands here.',
    choose: reminders,
  },
  routine: {
    label: 'Routines',
    Icon: Repeat,
    hint: 'Daily, weekly or monthly. Pause instead of delete to keep the slot.',
    nothing: 'Nothing recurring — try “every weekday at 6pm, summarize my day”.',
    choose: routines,
  },
}

export function ScheduleSection({ kind }: { kind: Kind }) {
  const { label, Icon, hint, choose } = SECTIONS[kind]
  const tasks = useSchedules((known) => known.items)
  const hasFailed = useSchedules((known) => known.hasFailed)
  const isOpen = useAddForm((form) => form.kind === kind)
  const opener = useRef<HTMLButtonElement>(null)
  const now = useNow()

  function list() {
    if (!tasks) {
      const text = `Couldn't load your ${label.toLowerCase()}.`
      return hasFailed ? <ListFailure text={text} onRetry={loadSchedules} /> : <Loading />
    }
    const shown = choose(tasks, now)
    if (shown.length > 0) {
      return (
        <ul>
          {shown.map((task) => (
            <ScheduleRow key={task.id} task={task} now={now} />
          ))}
        </ul>
      )
    }
    return !isOpen && <Nothing kind={kind} />
  }

  return (
    <Section
      label={label}
      icon={<Icon size={15} aria-hidden className="text-muted" />}
      aside={
        <span className="flex items-center gap-3">
          {hint}
          <Button
            ref={opener}
            size="sm"
            icon={<Plus size={13} aria-hidden />}
            aria-label={`Add a ${kind}`}
            aria-expanded={isOpen}
            onClick={() => toggleForm(kind)}
          >
            Add
          </Button>
        </span>
      }
    >
      {isOpen && <AddSchedule kind={kind} opener={opener} />}
      {list()}
    </Section>
  )
}

function Nothing({ kind }: { kind: Kind }) {
  const setView = useApp((app) => app.setView)
  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-2 py-2 text-muted">
      <p>{SECTIONS[kind].nothing}</p>
      <Button size="sm" onClick={() => setView('chat')}>
        Ask Ombrel
      </Button>
    </div>
  )
}

function Loading() {
  return (
    <div role="status" aria-label="Loading">
      {['w-2/5', 'w-1/3'].map((width) => (
        <div key={width} className="flex h-13 items-center">
          <Skeleton className={`h-3.5 ${width}`} />
        </div>
      ))}
    </div>
  )
}
