import { listOpenTodos } from '../../tasks/todos.ts'
import type { FollowUpLoop } from '../loop.ts'
import { isMailKey } from './loops-of-threads.ts'

/**
 * Returns a function that tells whether a loop may repeat what stands in the user's mail: it was found in one, has taken a name or a date
 * from one, was added in the chat with one in view, or belongs to a to-do that may repeat one.
 */
export function mayRepeatMail(): (loop: FollowUpLoop) => boolean {
  const todos = new Set(listOpenTodos().flatMap(({ id, quotesMail }) => (quotesMail ? id : [])))
  return ({ evidence, links }) =>
    evidence.some((row) => isMailKey(row) || row.quotesMail) || todos.has(links?.todoId ?? '')
}
