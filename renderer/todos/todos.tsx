/*
 * Lays out the To-dos view: the sticky notes, then the reminders and the routines, and the editor
 * for a task. It follows the schedules while it is mounted, and both sections read them from the
 * shared store. The scrolling element is passed to the pad by ref.
 */
import { useEffect, useRef } from 'react'
import { followSchedules } from '../schedules/known-schedules.ts'
import { useLanguage } from '../ui/language.ts'
import { closeUntouchedForm } from './add-form.ts'
import { EditTask } from './edit-task.tsx'
import { ScheduleSection } from './schedule-section.tsx'
import { StickyPad } from './sticky-pad.tsx'

const TEXTS = {
  en: {
    title: 'To-dos',
    intro:
      'Sticky notes, one-time reminders, and recurring routines. Ask Ombrel — “remind me tomorrow at 9 to pay rent” — or jot a note below.',
  },
  zh: {
    title: '待办',
    intro:
      '便签、一次性的提醒，还有例行任务。可以对 Ombrel 说「明天 9 点提醒我交房租」，也可以直接在下面记一条。',
  },
}

export function Todos() {
  const texts = TEXTS[useLanguage()]
  const scroller = useRef<HTMLDivElement>(null)
  useEffect(followSchedules, [])
  // The function is returned, not called, so React runs it as the cleanup when the user leaves the
  // view.
  useEffect(() => closeUntouchedForm, [])
  return (
    <div ref={scroller} className="@container h-full overflow-y-auto">
      <div className="mx-auto flex max-w-250 flex-col gap-9 px-8 pt-7 pb-12 max-sm:px-4 @3xl:px-12">
        <header>
          <h1 className="text-2xl font-semibold text-ink">{texts.title}</h1>
          <p className="mt-1 text-pretty text-muted">{texts.intro}</p>
        </header>
        <StickyPad scroller={scroller} />
        <ScheduleSection kind="reminder" />
        <ScheduleSection kind="routine" />
        <EditTask />
      </div>
    </div>
  )
}
