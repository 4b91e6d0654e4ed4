// Decides by rules which threads a model has to look at.

import type { SeenThread } from '../ledger.ts'
import type { MailThread, ThreadState } from './mail-thread.ts'

const DAY_MS = 24 * 60 * 60 * 1000
const REPLY_DAYS = 14
const WAITING_AFTER_DAYS = 2
const WAITING_DAYS = 21
const MOST_REPLIES = 14
const MOST_WAITING = 8

/** The question about a thread: does a person wait for the user's reply, or the user for somebody's answer? */
export type MailRole = 'reply' | 'waiting'

export interface ThreadToJudge {
  thread: MailThread
  role: MailRole
}

/** Returns the question that a thread raises; null if nobody is waiting. */
export function roleOf({ lastAt, fromMe, inbox, auto }: Omit<ThreadState, 'auto'> & { auto?: boolean }) {
  const days = (Date.now() - lastAt) / DAY_MS
  if (auto || lastAt === 0) return null
  if (fromMe) return days >= WAITING_AFTER_DAYS && days <= WAITING_DAYS ? 'waiting' : null
  return inbox && days <= REPLY_DAYS ? 'reply' : null
}

/**
 * Chooses the threads that a model has not yet judged as they are now, the newest first. Those on which it has failed come last, so
 * that they can't keep it from the others. `covered` are left out.
 */
export function threadsToJudge(
  threads: MailThread[],
  seen: Record<string, SeenThread>,
  covered: ReadonlySet<string>,
): ThreadToJudge[] {
  const triesOf = ({ thread }: ThreadToJudge) => {
    const before = seen[thread.id]
    return before?.h === thread.historyId ? (before.tries ?? 0) : 0
  }
  const rows = threads
    .filter(({ id }) => !covered.has(id))
    .map((thread) => ({ thread, role: roleOf(thread) }))
    .filter((row): row is ThreadToJudge => {
      const before = seen[row.thread.id]
      const isJudged = before?.h === row.thread.historyId && before.judged === row.role
      return row.role !== null && !isJudged
    })
    .sort((one, other) => triesOf(one) - triesOf(other) || other.thread.lastAt - one.thread.lastAt)
  const having = (role: MailRole, most: number) => rows.filter((row) => row.role === role).slice(0, most)
  return [...having('reply', MOST_REPLIES), ...having('waiting', MOST_WAITING)]
}
