import { useEffect } from 'react'
import { create } from 'zustand'
import type { Schedule } from '../../src/shared/contract/bot-schedules.ts'
import { closeUntouchedForm, discardForm, openForm, useTaskForm } from '../schedules/open-form.ts'
import { ScheduleForm } from '../schedules/schedule-form.tsx'
import { useLanguage } from '../ui/language.ts'
import { Dialog } from '../ui/overlays/dialog.tsx'

/**
 * The id of the task that was opened on this screen. The drawer beside the chat uses the same form, and the task that is open there
 * must not show here.
 */
const useOpened = create<{ id: string | null }>(() => ({ id: null }))

/** Opens a reminder or a routine in the dialog. Unsaved changes of another task are discarded, with an undo. */
export function openTask(task: Schedule): void {
  if (useTaskForm.getState().form?.id !== task.id) {
    discardForm()
    openForm(task)
  }
  useOpened.setState({ id: task.id })
}

const TITLES = { en: 'Edit task', zh: '编辑定时任务' }

/** Closes the dialog, but keeps what was typed for the next time that the task is opened. */
function leaveTask(): void {
  closeUntouchedForm()
  useOpened.setState({ id: null })
}

export function EditTask() {
  const id = useOpened((opened) => opened.id)
  const form = useTaskForm((open) => open.form)
  const language = useLanguage()
  useEffect(() => () => useOpened.setState({ id: null }), [])
  return (
    <Dialog
      open={id !== null && form?.id === id}
      onClose={discardForm}
      onLeave={leaveTask}
      title={TITLES[language]}
      width="md"
    >
      {form && <ScheduleForm form={form} />}
    </Dialog>
  )
}
