// The state of the form that adds a reminder or a routine. The typed text is still there when the user comes back to the screen.

import { create } from 'zustand'
import { whenLabel } from '../../src/shared/dates/day-labels.ts'
import { keepTyped } from '../app/account-drafts.ts'
import { showActionToast, showFailure } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { readTiming } from '../schedules/read-timing.ts'
import { proposedFields, type ScheduleFields } from '../schedules/schedule-fields.ts'
import { languageNow } from '../ui/language.ts'
import { tellReminderSet } from './tell-reminder-set.ts'

export type Kind = 'reminder' | 'routine'

interface AddForm {
  /** Whether the form adds a reminder or a routine; null while the form is closed. */
  kind: Kind | null
  title: string
  fields: ScheduleFields
  isAdding: boolean
}

const CLOSED = { kind: null, title: '', isAdding: false }

export const useAddForm = create<AddForm>(() => ({ ...CLOSED, fields: proposedFields('daily') }))

keepTyped('ombrel.todos.adding', useAddForm, ({ kind, title, fields }) =>
  title.trim() ? { kind, title, fields } : null,
)

const proposed = (kind: Kind) => proposedFields(kind === 'reminder' ? 'once' : 'daily')

/** Opens or closes the form of a section. A title that was typed in the other section's form is carried over. */
export function toggleForm(kind: Kind): void {
  if (useAddForm.getState().kind === kind) useAddForm.setState({ kind: null })
  else useAddForm.setState({ kind, fields: proposed(kind) })
}

export function changeFields(fields: Partial<ScheduleFields>): void {
  useAddForm.setState((form) => ({ fields: { ...form.fields, ...fields } }))
}

export function clearForm(): void {
  useAddForm.setState(CLOSED)
}

/** Called when the user leaves the screen. Closes the form unless a title was typed. */
export function closeUntouchedForm(): void {
  const { title, isAdding } = useAddForm.getState()
  if (!title.trim() && !isAdding) clearForm()
}

const TEXTS = {
  en: {
    routineSet: (next: string) => `Routine set — next ${next}`,
    notAdded: "Couldn't add that — check the time and try again.",
  },
  zh: {
    routineSet: (next: string) => `例行任务已设好，下次：${next}`,
    notAdded: '没加上。看看时间对不对，再试一次。',
  },
}

/** Adds the task. The list shows it as soon as the core reports that the list has changed. */
export async function addTask(): Promise<void> {
  const { title, fields, isAdding } = useAddForm.getState()
  if (!title.trim() || isAdding) return
  const spec = readTiming(fields)
  if (!spec) return
  const language = languageNow()
  const texts = TEXTS[language]
  useAddForm.setState({ isAdding: true })
  try {
    const { nextRunAt } = await ombrel.bot.scheduleCreate({ title: title.trim(), spec })
    clearForm()
    if (spec.kind === 'once') tellReminderSet(nextRunAt)
    else showActionToast(texts.routineSet(whenLabel(nextRunAt, language)))
  } catch (error) {
    useAddForm.setState({ isAdding: false })
    showFailure(error, texts.notAdded)
  }
}
