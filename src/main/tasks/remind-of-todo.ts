import { atLocal, minutesOf } from '../../shared/dates/days.ts'
import { reminderOf } from '../../shared/tasks/plain-reminder.ts'
import { BY_USER, updateSchedule } from './schedules/schedule-changes.ts'
import { readSchedules } from './schedules/schedule-store.ts'
import { createSchedule } from './schedules/schedules.ts'
import { deleteTodo, listTodos, todoQuotesOthers } from './todos.ts'

/** Turns a to-do with a due time into a reminder, and answers when that will come. */
export function remindOfTodo(id: string): number {
  // The reminder has the to-do's id, so a second click makes no second one, nor does one after a failed deletion.
  const made = readSchedules().find((schedule) => schedule.id === id)
  const todo = listTodos().find((other) => other.id === id)
  if (!todo && made?.spec.kind === 'once') return made.spec.at

  const minutes = minutesOf(todo?.dueTime ?? '')
  if (!todo?.dueDate || minutes === null) throw new Error('That note has no time to remind you at.')
  const at = atLocal(todo.dueDate, minutes)
  if (at <= Date.now()) throw new Error('That time has already passed.')

  const reminder = { title: todo.text, instruction: reminderOf(todo.text), spec: { kind: 'once', at } }
  const quotesOthers = todoQuotesOthers(todo)
  if (made) updateSchedule(id, reminder, { ...BY_USER, quotesOthers })
  else createSchedule({ id, ...reminder, origin: 'user', quotesOthers })
  // Last, so that there is always one of the two.
  deleteTodo(id)
  return at
}
