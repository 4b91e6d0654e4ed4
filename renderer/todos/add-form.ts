// The form that adds a reminder or a routine. What was typed outlives the screen.

import { create } from 'zustand'
import { timeOfDay, whenLabel } from '../../src/shared/day-labels.ts'
import { type FieldsProblem, type ScheduleFields, specFromFields } from '../../src/shared/schedule-form.ts'
import { localDateStamp } from '../../src/shared/text.ts'
import { showActionToast, showFailure } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'

export type Kind = 'reminder' | 'routine'

interface AddForm {
  /** What it adds; null while it is closed. */
  kind: Kind | null
  title: string
  fields: ScheduleFields
  isAdding: boolean
}

const HOUR_MS = 60 * 60 * 1000

const CLOSED = { kind: null, title: '', isAdding: false }

export const useAddForm = create<AddForm>(() => ({ ...CLOSED, fields: firstFields('routine') }))

function firstFields(kind: Kind): ScheduleFields {
  const soon = new Date(Date.now() + HOUR_MS)
  soon.setMinutes(0)
  const date = localDateStamp(soon)
  return kind === 'reminder'
    ? { repeat: 'once', date, time: timeOfDay(soon) }
    : { repeat: 'daily', date, time: '09:00' }
}

/** Opens the form of a section, or closes it; what was typed in the other one moves along. */
export function toggleForm(kind: Kind): void {
  if (useAddForm.getState().kind === kind) useAddForm.setState({ kind: null })
  else useAddForm.setState({ kind, fields: firstFields(kind) })
}

export function changeFields(fields: Partial<ScheduleFields>): void {
  useAddForm.setState((form) => ({ fields: { ...form.fields, ...fields } }))
}

export function giveUp(): void {
  useAddForm.setState(CLOSED)
}

/** A form that was only opened is closed when one comes back to the screen. */
export function leaveForm(): void {
  const { title, isAdding } = useAddForm.getState()
  if (!title.trim() && !isAdding) giveUp()
}

const PROBLEMS: Record<FieldsProblem, string> = {
  incomplete: 'Pick a time.',
  past: 'Pick a time that is still ahead.',
}

/** The new task shows once the core tells that the list has changed. */
export async function addTask(): Promise<void> {
  const { title, fields, isAdding } = useAddForm.getState()
  if (!title.trim() || isAdding) return
  const spec = specFromFields(fields)
  if (typeof spec === 'string') {
    showActionToast(PROBLEMS[spec], 'error')
    return
  }
  useAddForm.setState({ isAdding: true })
  try {
    const { nextRunAt } = await ombrel.bot.scheduleCreate({ title: title.trim(), spec })
    giveUp()
    const next = whenLabel(nextRunAt)
    showActionToast(spec.kind === 'once' ? `Reminder set for ${next}` : `Routine set — next ${next}`)
  } catch (error) {
    useAddForm.setState({ isAdding: false })
    showFailure(error, "Couldn't add that — check the time and try again.")
  }
}
