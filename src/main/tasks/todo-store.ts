// Stores the user's to-dos, and tells the pages and other rooms when they have changed.

import type { Todo } from '../../shared/contract/todos.ts'
import { isDay } from '../../shared/dates/days.ts'
import { type DueReading, dueDate } from '../../shared/dates/due-dates.ts'
import { list, record, text } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { createHook } from '../foundation/hook.ts'
import { stateFile } from '../foundation/state-file.ts'
import { pushToAll } from '../windows/push.ts'

/** Tells that the stored to-dos have changed. */
export const todosChanged = createHook()

const file = stateFile<{ todos: Todo[] }>(
  () => dataPath('bot', 'todos.json'),
  ({ todos }) => ({ todos: list(todos).flatMap(asTodo) }),
)

const TIME = /^(?:[01]\d|2[0-3]):[0-5]\d$/

/** Returns a list with the to-do, which is empty if the record isn't one. */
export function asTodo(stored: unknown): Todo[] {
  const { id, text: words, createdAt, hue, source, dueDate: date, dueTime: time } = record(stored)
  const isTodo =
    typeof id === 'string' &&
    typeof words === 'string' &&
    typeof createdAt === 'number' &&
    typeof hue === 'number' &&
    (source === 'chat' || source === 'manual')
  if (!isTodo) return []

  const todo = { ...(stored as Todo) }
  if (!isDay(text(date))) delete todo.dueDate
  if (!todo.dueDate || !TIME.test(text(time))) delete todo.dueTime
  // Earlier versions stored no due date, so it is read from the text here.
  if (!todo.doneAt && !todo.dueDate && !todo.undated) setDue(todo, dueDate(words, new Date(createdAt)))
  return [todo]
}

export function setDue(todo: Todo, due: DueReading | null): void {
  todo.dueDate = due?.date
  todo.dueTime = due?.time
  delete todo.undated
}

/** Returns false when the file is damaged or can't be read, so that to-dos are missing. */
export const todosAreWhole = file.isWhole

export function readTodos(): Todo[] {
  return file.read().todos
}

export function storeTodos(todos: Todo[]): void {
  file.write({ todos })
  pushToAll('todos:changed')
  todosChanged.emit()
}
