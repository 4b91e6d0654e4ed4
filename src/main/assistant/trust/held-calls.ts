// Calls that wait for the user's go-ahead. They belong to the answer that asks for it: a "yes" to anything else, or a late
// one, carries out nothing.

import type { BotMessage } from '../../../shared/contract/chat.ts'
import type { HeldCall } from '../turn.ts'
import { isGoAhead } from './go-ahead.ts'

const LONGEST_WAIT_MS = 15 * 60_000

/** Those of the turn that runs, or ran last. */
let held: readonly HeldCall[] = []
let asked: { calls: readonly HeldCall[]; askedAt: number } | null = null

/** All that the turn holds: what an earlier turn held and did not come to ask for is gone. */
export function holdCalls(calls: readonly HeldCall[]): void {
  held = calls
}

/** The stored answer of the turn that holds calls. It asks for these; what was asked for before waits no longer. */
export function noteAskedIn({ ts }: BotMessage): void {
  asked = { calls: held, askedAt: ts }
  held = []
}

/**
 * What the user's newest message approves. Whatever it says, nothing waits any more after it. Only for a message: a task
 * takes nothing away, as nobody has said anything.
 */
export function takeApprovedCalls(rows: readonly BotMessage[]): HeldCall[] {
  const waiting = asked
  forgetHeldCalls()
  if (!waiting) return []
  if (!approves(rows, waiting.askedAt)) {
    console.log('[bot] dropped held calls: the message after them was no go-ahead')
    return []
  }
  return [...waiting.calls]
}

/** Rows are known by their stamps, not counted: a long conversation loses an old row with each new one. */
function approves(rows: readonly BotMessage[], askedAt: number): boolean {
  const [before, newest] = rows.filter(({ role }) => role !== 'system').slice(-2)
  if (before?.ts !== askedAt || newest?.role !== 'user') return false
  const waited = newest.ts - askedAt
  return waited >= 0 && waited <= LONGEST_WAIT_MS && isGoAhead(newest.content)
}

/** For a conversation that was emptied. */
export function forgetHeldCalls(): void {
  held = []
  asked = null
}
