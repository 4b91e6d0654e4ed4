import { useEffect } from 'react'
import { create } from 'zustand'
import type { Schedule } from '../../src/shared/contract/schedules.ts'
import { useLanguage } from '../app/interface-language.ts'
import { giveUpForm, openForm, useTaskForm } from '../schedules/open-form.ts'
import { ScheduleForm } from '../schedules/schedule-form.tsx'
import { Dialog } from '../ui/overlays/dialog.tsx'

/** The task that was opened on this screen; the form itself may also hold one that was opened beside the chat. */
const useOpened = create<{ id: string | null }>(() => ({ id: null }))

/** Opens a reminder or a routine. What was typed for another one can be brought back. */
export function openTask(task: Schedule): void {
  if (useTaskForm.getState().form?.id !== task.id) {
    giveUpForm()
    openForm(task)
  }
  useOpened.setState({ id: task.id })
}

const TITLES = { en: 'Edit task', zh: '编辑定时任务' }

export function EditTask() {
  const id = useOpened((opened) => opened.id)
  const form = useTaskForm((open) => open.form)
  const language = useLanguage()
  useEffect(() => () => useOpened.setState({ id: null }), [])
  return (
    <Dialog
      open={id !== null && form?.id === id}
      onClose={giveUpForm}
      title={TITLES[language]}
      lang={language}
      width="md"
    >
      {form && <ScheduleForm form={form} />}
    </Dialog>
  )
}
