// A drawer beside the chat with all scheduled tasks, and the form to add or change one.

import { Plus } from 'lucide-react'
import { useEffect } from 'react'
import { Button } from '../ui/button.tsx'
import { useLanguage } from '../ui/language.ts'
import { Drawer } from '../ui/overlays/drawer.tsx'
import { loadWorkspaces } from '../workspaces/known-workspaces.ts'
import { followSchedules } from './known-schedules.ts'
import { closeUntouchedForm, discardForm, openForm, useTaskForm } from './open-form.ts'
import { ScheduleForm } from './schedule-form.tsx'
import { ScheduleList } from './schedule-list.tsx'

const TEXTS = {
  en: {
    title: 'Scheduled',
    add: 'New',
    addByHand: 'Add a task by hand',
    newTask: 'New task',
    editTask: 'Edit task',
    back: 'Back',
  },
  zh: {
    title: '定时任务',
    add: '新建',
    addByHand: '手动新建一个定时任务',
    newTask: '新建定时任务',
    editTask: '编辑定时任务',
    back: '返回',
  },
}

/**
 * The store decides which page is seen: openForm, called here or from a row of the list, puts a
 * form there, and saving or discarding takes it away. The list is handed to the drawer in both
 * cases.
 */
export function ScheduleDrawer({ onClose }: { onClose: () => void }) {
  const language = useLanguage()
  const texts = TEXTS[language]
  const form = useTaskForm((open) => open.form)
  // Runs once when the drawer appears. React takes what followSchedules returns as the clean-up
  // for when it goes away.
  useEffect(followSchedules, [])
  // The list names the workspaces in which tasks are carried out.
  useEffect(() => void loadWorkspaces(), [])
  // Does nothing on opening: closeUntouchedForm is returned as the clean-up and runs when the
  // drawer goes away. A form with edits stays in the store and is shown when the drawer opens
  // again.
  useEffect(() => closeUntouchedForm, [])

  // Null while no form is open. Going back discards the edit just as Cancel does, with the same
  // undo.
  const page = form && {
    title: form.id === null ? texts.newTask : texts.editTask,
    back: texts.back,
    onBack: discardForm,
    content: <ScheduleForm form={form} />,
  }
  return (
    <Drawer
      onClose={onClose}
      title={texts.title}
      actions={
        <Button
          size="sm"
          title={texts.addByHand}
          icon={<Plus size={13} aria-hidden />}
          onClick={() => openForm()}
        >
          {texts.add}
        </Button>
      }
      inner={page}
    >
      <ScheduleList />
    </Drawer>
  )
}
