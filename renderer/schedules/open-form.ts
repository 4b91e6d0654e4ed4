// The state of the form that adds or changes a scheduled task. The typed text is kept when the drawer or the window closes.

import { create } from 'zustand'
import type { Runner, Schedule, ScheduleSpec } from '../../src/shared/contract/bot-schedules.ts'
import { TASK_TITLE_CHARS, wordsToSay } from '../../src/shared/tasks/plain-reminder.ts'
import { keepTyped } from '../app/account-drafts.ts'
import { showActionToast, showFailure, showUndoToast } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'
import { readTiming } from './read-timing.ts'
import { fieldsFromSpec, proposedFields, type ScheduleFields, specFromFields } from './schedule-fields.ts'
import type { Timing } from './when-fields.tsx'

export interface TaskForm {
  /** Null for a new task. */
  id: string | null
  title: string
  instruction: string
  timing: Timing
  /** Who carries out the task; null if Ombrel decides that each time. */
  runner: Runner | null
  /** Null for the folder that the task has without the user's choice, or for none. */
  workspaceId: string | null
}

interface OpenForm {
  form: TaskForm | null
  /** The content of the form when it was opened. */
  opened: TaskForm | null
  isSaving: boolean
}

const CLOSED: OpenForm = { form: null, opened: null, isSaving: false }

export const useTaskForm = create<OpenForm>(() => CLOSED)
keepTyped('ombrel.schedules.form', useTaskForm, (open) =>
  isUntouched(open) ? null : { form: open.form, opened: open.opened },
)

function isUntouched({ form, opened }: OpenForm): boolean {
  return JSON.stringify(form) === JSON.stringify(opened)
}

const TEXTS = {
  en: { added: 'Task added', saved: 'Saved', notSaved: "Couldn't save", discarded: 'Edit discarded' },
  zh: { added: '已建好', saved: '已保存', notSaved: '没保存成，再试一次', discarded: '已放弃修改' },
}

export function openForm(task?: Schedule): void {
  const form = formOf(task)
  useTaskForm.setState({ form, opened: form, isSaving: false })
}

const NOTHING_CHOSEN = { runner: null, workspaceId: null }

function formOf(task?: Schedule): TaskForm {
  if (!task)
    return { id: null, title: '', instruction: '', timing: proposedFields('daily'), ...NOTHING_CHOSEN }
  const { id, title, instruction, spec, origin, runner = null, workspaceId = null } = task
  return {
    id,
    title,
    instruction,
    timing: fieldsFromSpec(spec) ?? { ...proposedFields('daily'), repeat: 'keep' },
    // What the assistant has written by itself is never carried out by agents, so nothing is chosen there yet.
    ...(origin === 'model' ? NOTHING_CHOSEN : { runner, workspaceId }),
  }
}

export function changeForm(change: Partial<TaskForm>): void {
  useTaskForm.setState(({ form }) => ({ form: form && { ...form, ...change } }))
}

/**
 * Changes what the task does. If its name was taken from the instruction, the name changes too, since a reminder shows its name to
 * the user.
 */
export function changeInstruction(instruction: string): void {
  const { form } = useTaskForm.getState()
  if (!form) return
  const isNamedAfterInstruction = form.id !== null && form.title === nameFrom(form.instruction)
  changeForm({ instruction, ...(isNamedAfterInstruction && { title: nameFrom(instruction) }) })
}

function nameFrom(instruction: string): string {
  const text = instruction.trim()
  const [firstLine = ''] = (wordsToSay(text) ?? text).split('\n', 1)
  return firstLine.slice(0, TASK_TITLE_CHARS)
}

export function changeTiming(change: Partial<Timing>): void {
  const { form } = useTaskForm.getState()
  if (!form) return
  const timing = { ...form.timing, ...change }
  // A task that ran daily at nine may now be set to run once, when nine o'clock has already passed today.
  const isPast = change.repeat === 'once' && specFromFields({ ...timing, repeat: 'once' }) === 'past'
  changeForm({ timing: isPast ? proposedFields('once') : timing })
}

/** Closes the form without saving. If something was changed, a toast offers an undo. */
export function discardForm(): void {
  const left = useTaskForm.getState()
  if (left.isSaving) return
  useTaskForm.setState(CLOSED)
  if (isUntouched(left)) return
  showUndoToast(TEXTS[languageNow()].discarded, { undo: () => useTaskForm.setState(left) })
}

/** Called when the user leaves the screen. Closes the form unless something was changed in it. */
export function closeUntouchedForm(): void {
  if (isUntouched(useTaskForm.getState())) useTaskForm.setState(CLOSED)
}

export async function saveForm(): Promise<void> {
  const { form, opened, isSaving } = useTaskForm.getState()
  if (!form || !opened || isSaving || !form.instruction.trim()) return
  const texts = TEXTS[languageNow()]
  const timing = newTiming(form, opened)
  const spec = timing && readTiming(timing)
  if (timing && !spec) return
  useTaskForm.setState({ isSaving: true })
  try {
    await send(form, opened, spec)
    useTaskForm.setState(CLOSED)
    showActionToast(form.id === null ? texts.added : texts.saved)
  } catch (error) {
    useTaskForm.setState({ isSaving: false })
    showFailure(error, texts.notSaved)
  }
}

/**
 * Returns null when the user has not changed when the task runs. Sending that again would do harm: the fields can't show every
 * schedule, so "the second Tuesday" would become "daily", and the core refuses a time that has passed.
 */
function newTiming({ id, timing }: TaskForm, { timing: before }: TaskForm): ScheduleFields | null {
  const { repeat, date, time, day } = timing
  if (repeat === 'keep') return null
  const isSame =
    repeat === before.repeat &&
    time === before.time &&
    (repeat !== 'once' || date === before.date) &&
    (repeat !== 'monthly' || day === before.day)
  return id !== null && isSame ? null : { repeat, date, time, day }
}

/** Sends a new task, or what was changed in an existing one. A name that was emptied is not sent, so the old one stays. */
async function send(form: TaskForm, opened: TaskForm, spec: ScheduleSpec | null): Promise<void> {
  const title = form.title.trim()
  const instruction = form.instruction.trim()
  const workspaceId = form.runner === 'ombrel' ? null : form.workspaceId
  if (form.id !== null) {
    await ombrel.bot.scheduleUpdate(form.id, {
      ...(title && title !== opened.title && { title }),
      ...(instruction !== opened.instruction && { instruction }),
      ...(spec && { spec }),
      ...(form.runner !== opened.runner && { runner: form.runner }),
      ...(workspaceId !== opened.workspaceId && { workspaceId }),
    })
  } else if (spec) {
    await ombrel.bot.scheduleCreate({
      title,
      instruction,
      spec,
      ...(form.runner && { runner: form.runner }),
      ...(workspaceId && { workspaceId }),
    })
  }
}
