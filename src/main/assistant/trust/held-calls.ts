// Calls that wait for the user's go-ahead. They belong to the answer that asks for it: a "yes" to anything else, or a late
// one, carries out nothing, and has them asked for again.

import type { BotMessage } from '../../../shared/contract/chat.ts'
import type { HeldCall } from '../turn.ts'
import { isGoAhead, rowToApprove } from './go-ahead.ts'

const LONGEST_WAIT_MS = 15 * 60_000

interface Question {
  calls: HeldCall[]
  /** The stamp of the answer that asks. */
  askedAt: number
}

/** Oldest first. There are several when scheduled tasks have asked since the user was last there. */
let waiting: Question[] = []

/** The answer that is stored in this row asks for these. */
export function holdCalls(calls: HeldCall[], { ts }: BotMessage): void {
  if (calls.length > 0) waiting.push({ calls, askedAt: ts })
}

export interface Decision {
  approved: HeldCall[]
  /** The user may have meant them, and has to be asked again. */
  lapsed: HeldCall[]
  /** The user means some that wait no more: Ombrel was closed since, or an earlier "yes" got no answer. */
  areGone: boolean
}

/**
 * What the user's newest message approves. Whatever it says, nothing that was asked before waits any more after it. Only for a
 * message: a task takes nothing away, as nobody has said anything.
 */
export function takeHeldCalls(rows: readonly BotMessage[]): Decision {
  const answer = rows.at(-1)!
  // A task that ran meanwhile may stand before the message, which was written before its result came.
  const seen = rows.filter(({ ts }) => ts < answer.ts)
  const asked = waiting.filter(({ askedAt }) => seen.some(({ ts }) => ts === askedAt))
  waiting = waiting.filter(({ askedAt }) => askedAt > answer.ts)
  if (!isGoAhead(answer.content)) return { approved: [], lapsed: [], areGone: false }

  const meant = rowToApprove(seen)
  const isMeant = ({ askedAt }: Question) => askedAt === meant?.ts
  const isApproved = (question: Question) =>
    isMeant(question) && answer.ts - question.askedAt <= LONGEST_WAIT_MS
  // What was answered since may well have been done, though the user wrote before they saw that.
  const isUnanswered = meant === rowToApprove(rows.slice(0, -1))
  const callsOf = (questions: Question[]) => questions.flatMap(({ calls }) => calls)
  return {
    approved: callsOf(asked.filter(isApproved)),
    lapsed: callsOf(asked.filter((question) => !isApproved(question))),
    areGone: meant?.asksGoAhead === true && isUnanswered && !asked.some(isMeant),
  }
}
