import type { Todo } from '../contract/todos.ts'
import { wordedOn } from '../dates/due-dates.ts'
import { retold } from '../dates/retold.ts'

/** The text of a to-do as one says it now: on the day after it was noted, "tomorrow" is today. */
export function todoNow({ text, createdAt, dueDate }: Todo, now = new Date()): string {
  return dueDate ? retold(text, wordedOn(text, createdAt, dueDate), now) : text
}
