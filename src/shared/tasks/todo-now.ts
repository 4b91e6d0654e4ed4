import type { Todo } from '../contract/todos.ts'
import { dayOf } from '../dates/days.ts'
import { wordedOn } from '../dates/due-dates.ts'
import { retold } from '../dates/retold.ts'

/** The text of a to-do as one says it now: on the day after it was noted, "tomorrow" is today. */
export function todoNow(
  { text, createdAt, dueDate }: Pick<Todo, 'text' | 'createdAt' | 'dueDate'>,
  now = new Date(),
): string {
  if (!dueDate) return text
  const wordedFor = wordedOn(text, createdAt, dueDate)
  // "Today" may mean these days. If not, the due date beside the text tells that it is over.
  return dayOf(wordedFor.getTime()) === dueDate ? text : retold(text, wordedFor, now)
}
