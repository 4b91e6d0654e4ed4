// The form that makes a scheduled task or changes one. What was typed outlives the drawer and the window.

import { create } from 'zustand'
import type { Schedule, ScheduleSpec } from '../../src/shared/contract/schedules.ts'
import { TASK_TITLE_CHARS, wordsToSay } from '../../src/shared/tasks/plain-reminder.ts'
import { keepTyped } from '../app/account-drafts.ts'
import { languageNow } from '../app/interface-language.ts'
import { showActionToast, showFailure, showUndoToast } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { readTiming } from './read-timing.ts'
import { fieldsFromSpec, firstFields, type ScheduleFields, specFromFields } from './schedule-fields.ts'
import type { Timing } from './when-fields.tsx'

export interface TaskForm {
  /** null for a new task. */
  id: string | null
  title: string
  instruction: string
  timing: Timing
}

interface OpenForm {
  form: TaskForm | null
  /** As it was when it opened. */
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

function formOf(task?: Schedule): TaskForm {
  if (!task) return { id: null, title: '', instruction: '', timing: firstFields('daily') }
  const { id, title, instruction, spec } = task
  return {
    id,
    title,
    instruction,
    timing: fieldsFromSpec(spec) ?? { ...firstFields('daily'), repeat: 'keep' },
  }
}

export function changeForm(change: Partial<TaskForm>): void {
  useTaskForm.setState(({ form }) => ({ form: form && { ...form, ...change } }))
}

/** The name of a task that was named after its instruction goes along: it is what a reminder says aloud. */
export function changeInstruction(instruction: string): void {
  const { form } = useTaskForm.getState()
  if (!form) return
  const isNamedAfterIt = form.id !== null && form.title === nameFrom(form.instruction)
  changeForm({ instruction, ...(isNamedAfterIt && { title: nameFrom(instruction) }) })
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
  // Nine in the morning may be over by now.
  const isOver = change.repeat === 'once' && specFromFields({ ...timing, repeat: 'once' }) === 'past'
  changeForm({ timing: isOver ? firstFields('once') : timing })
}

/** Closes the form; what was typed can be brought back. */
export function giveUpForm(): void {
  const left = useTaskForm.getState()
  if (left.isSaving) return
  useTaskForm.setState(CLOSED)
  if (isUntouched(left)) return
  const language = languageNow()
  showUndoToast(TEXTS[language].discarded, { undo: () => useTaskForm.setState(left), language })
}

/** A form that was only opened is closed when one comes back to the drawer. */
export function leaveForm(): void {
  if (isUntouched(useTaskForm.getState())) useTaskForm.setState(CLOSED)
}

export async function saveForm(): Promise<void> {
  const { form, opened, isSaving } = useTaskForm.getState()
  if (!form || !opened || isSaving || !form.instruction.trim()) return
  const texts = TEXTS[languageNow()]
  const timing = newTiming(form, opened)
  const spec = timing && readTiming(timing, languageNow())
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
 * Null when the task keeps its timing: what the fields can't show would turn into something else, such as "the second Tuesday" into
 * "daily", and a time that has passed can't be sent once more.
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

/** Without a name a task keeps the one that it has. */
async function send(form: TaskForm, opened: TaskForm, spec: ScheduleSpec | null): Promise<void> {
  const title = form.title.trim()
  const instruction = form.instruction.trim()
  if (form.id !== null) {
    await ombrel.bot.scheduleUpdate(form.id, {
      ...(title && title !== opened.title && { title }),
      ...(instruction !== opened.instruction && { instruction }),
      ...(spec && { spec }),
    })
  } else if (spec) {
    await ombrel.bot.scheduleCreate({ title, instruction, spec })
  }
}
