// Calls that wait for the user's go-ahead. They belong to the answer that asks for it: a "yes" to anything else, or a late
// one, carries out nothing.

import type { BotMessage } from '../../../shared/contract/chat.ts'
import type { HeldCall } from '../turn.ts'
import { isGoAhead } from './go-ahead.ts'

const LONGEST_WAIT_MS = 15 * 60_000

const NOTHING = { calls: [], askedAt: 0 }

let waiting: { calls: HeldCall[]; askedAt: number } = NOTHING

/** The answer that is stored in this row asks for these. What was asked for before waits no longer. */
export function holdCalls(calls: HeldCall[], { ts }: BotMessage): void {
  waiting = { calls, askedAt: ts }
}

/**
 * What the user's newest message approves. Whatever it says, nothing waits any more after it. Only for a message: a task
 * takes nothing away, as nobody has said anything.
 */
export function takeApprovedCalls(rows: readonly BotMessage[]): HeldCall[] {
  const { calls, askedAt } = waiting
  waiting = NOTHING
  if (calls.length === 0 || approves(rows, askedAt)) return calls
  console.log('[bot] dropped held calls: the message after them was no go-ahead')
  return []
}

/** Rows are known by their stamps, not counted: a long conversation loses an old row with each new one. */
function approves(rows: readonly BotMessage[], askedAt: number): boolean {
  const [before, newest] = rows.filter(({ role }) => role !== 'system').slice(-2)
  if (before?.ts !== askedAt || newest?.role !== 'user') return false
  const waited = newest.ts - askedAt
  return waited >= 0 && waited <= LONGEST_WAIT_MS && isGoAhead(newest.content)
}
