// Remembers how each thread of mails was when it was last read, so that only what is new is read and judged again.

import type { ListedThread } from '../../google/gmail.ts'
import type { SeenThread } from '../ledger.ts'
import type { Judgement } from './judge-threads.ts'
import type { MailThread } from './mail-thread.ts'
import { roleOf } from './mail-triage.ts'

const FORGOTTEN_AFTER_MS = 30 * 24 * 60 * 60 * 1000

/** Some mails always confuse the model. They are given up after this many tries, until something happens on their threads. */
const MOST_TRIES = 3

/**
 * Returns whether a thread has changed, or raises a different question from before, since nobody has answered for days.
 */
export function mustRead({ historyId }: ListedThread, seen: SeenThread | undefined): boolean {
  if (!seen || !historyId || seen.h !== historyId) return true
  const role = roleOf(seen)
  return role !== null && role !== seen.judged
}

/** Returns what is known of the threads after a search. */
export function seenNow(
  before: Record<string, SeenThread>,
  listed: ReadonlyMap<string, ListedThread>,
  threads: MailThread[],
  { judged, unclear, hasAnswered }: Pick<Judgement, 'judged' | 'unclear' | 'hasAnswered'>,
): Record<string, SeenThread> {
  const now = Date.now()
  const roles = new Map(judged.map(({ thread, role }) => [thread.id, role]))
  const kept = Object.entries(before)
    .map(([id, row]): [string, SeenThread] => [id, listed.has(id) ? { ...row, at: now } : row])
    .filter(([, { at }]) => now - at < FORGOTTEN_AFTER_MS)
  const read = threads.map(({ id, historyId, lastAt, fromMe, inbox, auto }): [string, SeenThread] => {
    const known = before[id]?.h === historyId ? before[id] : undefined
    const failed = unclear.find(({ thread }) => thread.id === id)
    const tries = (known?.tries ?? 0) + (failed ? 1 : 0)
    const isGivenUp = hasAnswered && tries >= MOST_TRIES
    const role = roles.get(id) ?? (isGivenUp ? failed?.role : undefined) ?? known?.judged
    const row = { h: historyId, lastAt, fromMe, inbox, at: now }
    return [id, { ...row, ...(auto && { auto }), ...(role && { judged: role }), ...(tries > 0 && { tries }) }]
  })
  return Object.fromEntries([...kept, ...read])
}
