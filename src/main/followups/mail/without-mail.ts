import { listOpenTodos } from '../../tasks/todos.ts'
import type { FollowUpLoop } from '../loop.ts'
import { isMailKey } from './loops-of-threads.ts'

/**
 * Leaves out the loops that may quote the user's mail: those that were found in one, have taken a name or a date from one, were added
 * in the chat with one in view, or belong to a to-do that may quote one.
 */
export function withoutMail(loops: FollowUpLoop[]): FollowUpLoop[] {
  const todos = new Set(listOpenTodos().flatMap(({ id, quotesMail }) => (quotesMail ? id : [])))
  const mayQuoteMail = ({ evidence, links }: FollowUpLoop) =>
    evidence.some((row) => isMailKey(row) || row.quotesMail) || todos.has(links?.todoId ?? '')
  return loops.filter((loop) => !mayQuoteMail(loop))
}
