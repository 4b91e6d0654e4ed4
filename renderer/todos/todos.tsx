import { useEffect, useRef } from 'react'
import { followSchedules } from '../schedules/known-schedules.ts'
import { closeUntouchedForm } from './add-form.ts'
import { EditTask } from './edit-task.tsx'
import { ScheduleSection } from './schedule-section.tsx'
import { StickyPad } from './sticky-pad.tsx'

export function Todos() {
  const scroller = useRef<HTMLDivElement>(null)
  useEffect(followSchedules, [])
  useEffect(() => closeUntouchedForm, [])
  return (
    <div ref={scroller} className="@container h-full overflow-y-auto">
      <div className="mx-auto flex max-w-250 flex-col gap-9 px-8 pt-7 pb-12 max-sm:px-4 @3xl:px-12">
        <header>
          <h1 className="text-2xl font-semibold text-ink">To-dos</h1>
          <p className="mt-1 text-pretty text-muted">
            Sticky notes, one-time reminders, and recurring routines. Ask Ombrel — “remind me tomorrow at 9 to
            pay rent” — or jot a note below.
          </p>
        </header>
        <StickyPad scroller={scroller} />
        <ScheduleSection kind="reminder" />
        <ScheduleSection kind="routine" />
        <EditTask />
      </div>
    </div>
  )
}
