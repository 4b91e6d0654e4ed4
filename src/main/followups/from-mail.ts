// Which loops come from the user's mail, or may quote it.

import { listOpenTodos } from '../tasks/todos.ts'
import type { FollowUpLoop } from './loop.ts'

const KEY = 'mail:'

/** The key by which the model and the ledger refer to a thread. */
export const keyOfThread = (id: string) => KEY + id

/** Returns the id of the thread in which a loop was found; undefined if it doesn't come from mail. */
export function threadOf({ evidence }: FollowUpLoop): string | undefined {
  const key = evidence[0]?.key
  return key?.startsWith(KEY) ? key.slice(KEY.length) : undefined
}

export function isFromMail(loop: FollowUpLoop): boolean {
  return threadOf(loop) !== undefined
}

/**
 * Leaves out the loops that may quote the user's mail: those that were found in one, have taken a name or a date from one, were added
 * in the chat with one in view, or belong to a to-do that may quote one.
 */
export function withoutMail(loops: FollowUpLoop[]): FollowUpLoop[] {
  const todos = new Set(listOpenTodos().flatMap(({ id, quotesMail }) => (quotesMail ? id : [])))
  const isFromOne = ({ evidence, links }: FollowUpLoop) =>
    evidence.some(({ key, quotesMail }) => key.startsWith(KEY) || quotesMail) ||
    todos.has(links?.todoId ?? '')
  return loops.filter((loop) => !isFromOne(loop))
}

export function mayLoopsQuoteMail(loops: FollowUpLoop[]): boolean {
  return withoutMail(loops).length < loops.length
}
