import type { Todo } from '../../shared/contract/todos.ts'
import { atLocal, dayOf, minutesOf, shiftDay } from '../../shared/dates/days.ts'
import { dueDate } from '../../shared/dates/due-dates.ts'
import { retold } from '../../shared/dates/retold.ts'
import { reminderOf } from '../../shared/tasks/plain-reminder.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { BY_USER, updateSchedule } from './schedules/schedule-changes.ts'
import { readSchedules } from './schedules/schedule-store.ts'
import { createSchedule } from './schedules/schedules.ts'
import { deleteTodo, listTodos, todoQuotesOthers } from './todos.ts'

const DAY_MS = 24 * 60 * 60 * 1000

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

  const words = retold(todo.text, writtenAt(todo), new Date(at))
  const reminder = { title: words, instruction: reminderOf(words), spec: { kind: 'once', at } }
  const marks = { quotesOthers: todoQuotesOthers(todo), quotesMail: todo.quotesMail }
  if (existing) updateSchedule(id, reminder, { ...BY_USER, ...marks })
  else createSchedule({ id, ...reminder, origin: 'user', ...marks })
  // The to-do is deleted last, so that it isn't lost if the reminder can't be stored.
  deleteTodo(id)
  return at
}

/**
 * The day from which the words of a to-do count. That is not always the day on which it was added: the text may be newer or come
 * from a meeting, or the user has moved it. Its due date tells which day "tomorrow" means.
 */
function writtenAt({ text, createdAt, dueDate: due }: Todo): Date {
  const created = new Date(createdAt)
  const read = dueDate(text, created)?.date
  if (!due || !read) return created
  const days = Math.round((atLocal(due) - atLocal(read)) / DAY_MS)
  return new Date(atLocal(shiftDay(dayOf(createdAt), days)))
}
