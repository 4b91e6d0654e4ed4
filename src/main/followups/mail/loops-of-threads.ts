// Finds out what has become of the loops from mail: whether their threads have settled them, or they still stand for
// everything in their threads. Only what people did counts here, and not what they wrote.

import { closedAt } from '../close-loop.ts'
import { threadOf } from '../from-mail.ts'
import type { FollowUpLoop } from '../loop.ts'
import type { MailThread } from './mail-thread.ts'

export interface SettledLoop {
  id: string
  why: string
  /** When the matter was settled. */
  at: number
}

function pairs(loops: FollowUpLoop[], threads: MailThread[]): { loop: FollowUpLoop; thread: MailThread }[] {
  const byId = new Map(threads.map((thread) => [thread.id, thread]))
  return loops.flatMap((loop) => {
    const thread = byId.get(threadOf(loop) ?? '')
    return thread ? { loop, thread } : []
  })
}

/** Returns the open loops that are settled by what has happened on their threads. */
export function settledLoops(loops: FollowUpLoop[], threads: MailThread[]): SettledLoop[] {
  const open = loops.filter(({ status }) => status === 'open')
  return pairs(open, threads).flatMap(({ loop, thread }) => settledOn(loop, thread) ?? [])
}

function settledOn({ id, kind, evidence }: FollowUpLoop, { mails, inbox }: MailThread): SettledLoop | null {
  const seenAt = evidence[0]!.at
  const isWaiting = kind === 'waiting'
  // An automatic reply, such as "I'm out of office", isn't an answer.
  const settling = mails.find(
    ({ at, fromMe, auto }) => at > seenAt && (isWaiting ? !fromMe && !auto : fromMe),
  )
  if (settling) {
    const why = isWaiting ? 'they answered on the thread' : 'you replied on the thread'
    // The mail itself may open the next loop, so the matter counts as settled just before it.
    return { id, why, at: settling.at - 1 }
  }
  const asking = mails.findLast(({ at }) => at <= seenAt)
  // A mail that the user has sent was never in the inbox, so its absence says nothing about the promise in it.
  const isArchived = !isWaiting && !inbox && asking?.fromMe === false
  return isArchived ? { id, why: 'the thread was archived — taken as dealt with', at: Date.now() } : null
}

/** Returns the open loops whose mails the user has deleted. `ids` are those of the deleted threads. */
export function loopsOfDeleted(loops: FollowUpLoop[], ids: string[]): SettledLoop[] {
  const theirs = loops.filter((loop) => loop.status === 'open' && ids.includes(threadOf(loop) ?? ''))
  return theirs.map(({ id }) => ({ id, why: 'the mail was deleted — taken as dealt with', at: Date.now() }))
}

/** Returns the ids of the threads in which nothing has happened that isn't already in a loop. */
export function coveredThreads(
  loops: FollowUpLoop[],
  settled: SettledLoop[],
  threads: MailThread[],
): Set<string> {
  const covered = pairs(loops, threads).filter(({ loop, thread }) => {
    const end =
      settled.find(({ id }) => id === loop.id)?.at ?? (loop.status === 'open' ? Infinity : closedAt(loop))
    return thread.lastAt <= Math.max(loop.evidence[0]!.at, end)
  })
  return new Set(covered.map(({ thread }) => thread.id))
}
