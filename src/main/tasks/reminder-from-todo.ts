import { atLocal, minutesOf } from '../../shared/dates/days.ts'
import { reminderOf } from '../../shared/tasks/plain-reminder.ts'
import { todoNow } from '../../shared/tasks/todo-now.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { BY_USER, updateSchedule } from './schedules/schedule-changes.ts'
import { readSchedules } from './schedules/schedule-store.ts'
import { createSchedule } from './schedules/schedules.ts'
import { deleteTodo, listTodos, todoQuotesOthers } from './todos.ts'

const WITHOUT_TIME = { en: 'That note has no time to remind you at.', zh: '这张便签没有写提醒的时间。' }
const PASSED = { en: 'That time has already passed.', zh: '这个时间已经过去了。' }

/** Turns a to-do with a due time into a reminder, and returns the time of the reminder. */
export function remindOfTodo(id: string): number {
  // The reminder has the same id as the to-do, so a second click doesn't create a second reminder.
  const existing = readSchedules().find((schedule) => schedule.id === id)
  const todo = listTodos().find((other) => other.id === id)
  if (!todo && existing?.spec.kind === 'once') return existing.spec.at

  const minutes = minutesOf(todo?.dueTime ?? '')
  if (!todo?.dueDate || minutes === null) throw new ErrorForUser(WITHOUT_TIME)
  const at = atLocal(todo.dueDate, minutes)
  if (at <= Date.now()) throw new ErrorForUser(PASSED)

  const words = todoNow(todo, new Date(at))
  const reminder = { title: words, instruction: reminderOf(words), spec: { kind: 'once', at } }
  const marks = { quotesOthers: todoQuotesOthers(todo), quotesMail: todo.quotesMail }
  if (existing) updateSchedule(id, reminder, { ...BY_USER, ...marks })
  else createSchedule({ id, ...reminder, origin: 'user', ...marks })
  // The to-do is deleted last, so that it isn't lost if the reminder can't be stored.
  deleteTodo(id)
  return at
}
