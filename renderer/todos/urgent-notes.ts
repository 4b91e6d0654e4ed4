// Chooses and sorts the sticky notes for the strip on Home, which has room for a few only.

import type { Todo } from '../../src/shared/contract/todos.ts'
import { noteDue } from './note-labels.ts'

const STRIP_NOTES = 4
const LONG_OVERDUE_DAYS = -3

/** A note without a due day is sorted as if it were due in this many days. */
const SOON_DAYS = 7.5

/** Returns the most urgent open notes, and how many others there are. Leaves out notes that have been overdue for days. */
export function stripNotes(todos: Todo[], now: Date): { shown: Todo[]; more: number } {
  const daysTo = (todo: Todo) => noteDue(todo, now)?.days ?? SOON_DAYS
  const eligible = todos
    .filter((todo) => !todo.doneAt && daysTo(todo) > LONG_OVERDUE_DAYS)
    .sort((one, other) => daysTo(one) - daysTo(other) || other.createdAt - one.createdAt)
  return { shown: eligible.slice(0, STRIP_NOTES), more: Math.max(0, eligible.length - STRIP_NOTES) }
}
