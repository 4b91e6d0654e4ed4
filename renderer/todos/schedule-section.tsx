/*
 * Draws one of the two schedule lists, with its heading, its Add button and the form that the
 * button opens. Both lists read the same store of schedules, and the kind decides which tasks are
 * picked from it and which icon and texts are used. Whether the form is open is kept in a store
 * too, not in the component. The body is either a loading placeholder, a failure with a retry, the
 * rows, or an invitation to add something.
 */
import { AlarmClock, Plus, Repeat } from 'lucide-react'
import { useRef } from 'react'
import { useApp } from '../app/store.ts'
import { loadSchedules, useSchedules } from '../schedules/known-schedules.ts'
import { useNow } from '../ui/behaviour/use-now.ts'
import { Button } from '../ui/button.tsx'
import { useLanguage } from '../ui/language.ts'
import { ListFailure } from '../ui/list-failure.tsx'
import { Skeleton } from '../ui/skeleton.tsx'
import { TitledSection } from '../ui/titled-section.tsx'
import { type Kind, toggleForm, useAddForm } from './add-form.ts'
import { AddSchedule } from './add-schedule.tsx'
import { ScheduleRow } from './schedule-row.tsx'
import { reminders, routines } from './schedule-words.ts'

/**
 * Both functions are called alike, with the tasks and the time. `routines` declares no second
 * parameter and ignores the time.
 */
const SECTIONS = {
  reminder: { Icon: AlarmClock, choose: reminders },
  routine: { Icon: Repeat, choose: routines },
}

const TEXTS = {
  en: {
    reminder: {
      label: 'Reminders',
      hint: 'One-time — gone once they fire.',
      nothing: 'No reminders yet — tell Ombrel “remind me to pay rent at 9 tomorrow” and it lands here.',
      addOne: 'Add a reminder',
      failed: "Couldn't load your reminders.",
    },
    routine: {
      label: 'Routines',
      hint: 'Daily, weekly or monthly. Pause instead of delete to keep the slot.',
      nothing: 'Nothing recurring — try “every weekday at 6pm, summarize my day”.',
      addOne: 'Add a routine',
      failed: "Couldn't load your routines.",
    },
    add: 'Add',
    ask: 'Ask Ombrel',
    loading: 'Loading',
  },
  zh: {
    reminder: {
      label: '提醒',
      hint: '只响一次，响过就消失。',
      nothing: '还没有提醒。对 Ombrel 说「明天 9 点提醒我交房租」，就会出现在这里。',
      addOne: '添加提醒',
      failed: '没能读取你的提醒。',
    },
    routine: {
      label: '例行任务',
      hint: '每天、每周或每月。暂时不用就暂停，不必删除。',
      nothing: '还没有例行任务。试试「每个工作日下午 6 点，总结我的一天」。',
      addOne: '添加例行任务',
      failed: '没能读取你的例行任务。',
    },
    add: '添加',
    ask: '去问 Ombrel',
    loading: '加载中',
  },
}

export function ScheduleSection({ kind }: { kind: Kind }) {
  const { Icon, choose } = SECTIONS[kind]
  const texts = TEXTS[useLanguage()]
  const { label, hint, addOne, failed } = texts[kind]
  const tasks = useSchedules((known) => known.items)
  const hasFailed = useSchedules((known) => known.hasFailed)
  // The form store holds one kind at a time, so the form can't be open in both sections at once.
  const isOpen = useAddForm((form) => form.kind === kind)
  const opener = useRef<HTMLButtonElement>(null)
  // One time serves both the choice of tasks and their rows, so a reminder that is kept because it
  // was missed is also worded as missed.
  const now = useNow()

  function list() {
    // Without a list, it is either still loading or has failed. An empty list is truthy and goes
    // on to the code below. Once there is a list, hasFailed no longer matters and the known tasks
    // stay in view.
    if (!tasks) {
      return hasFailed ? <ListFailure text={failed} onRetry={loadSchedules} /> : <Loading />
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
    // While the form is open this gives false, which React draws as nothing, so the invitation
    // doesn't appear below the form.
    return !isOpen && <Nothing kind={kind} />
  }

  return (
    <TitledSection
      label={label}
      icon={<Icon size={15} aria-hidden className="text-muted" />}
      aside={
        <span className="flex items-center gap-3">
          {hint}
          <Button
            ref={opener}
            size="sm"
            icon={<Plus size={13} aria-hidden />}
            aria-label={addOne}
            aria-expanded={isOpen}
            onClick={() => toggleForm(kind)}
          >
            {texts.add}
          </Button>
        </span>
      }
    >
      {isOpen && <AddSchedule kind={kind} opener={opener} />}
      {list()}
    </TitledSection>
  )
}

function Nothing({ kind }: { kind: Kind }) {
  const setView = useApp((app) => app.setView)
  const texts = TEXTS[useLanguage()]
  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-2 py-2 text-muted">
      <p>{texts[kind].nothing}</p>
      <Button size="sm" onClick={() => setView('chat')}>
        {texts.ask}
      </Button>
    </div>
  )
}

/**
 * The widths also serve as React keys, so they must differ from each other.
 */
function Loading() {
  const { loading } = TEXTS[useLanguage()]
  return (
    <div role="status" aria-label={loading}>
      {['w-2/5', 'w-1/3'].map((width) => (
        <div key={width} className="flex h-13 items-center">
          <Skeleton className={`h-3.5 ${width}`} />
        </div>
      ))}
    </div>
  )
}
