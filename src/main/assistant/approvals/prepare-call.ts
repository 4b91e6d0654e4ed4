// While the user is away, the assistant doesn't change anything. It prepares the call, and the user later approves it on
// a card.

import { didNot, type ToolResult } from '../tool.ts'
import { writingToolNamed } from '../tools/tools.ts'
import { marksOfTurn } from '../trust/others-words.ts'
import type { HeldCall, ToolCall, Turn } from '../turn.ts'
import { describeCall } from './call-view.ts'
import { fingerprint } from './fingerprint.ts'
import { MOST_PER_RUN } from './proposals.ts'

const PREPARED =
  'PREPARED — not carried out. The user will be shown exactly this action and decides with one tap; you do not need to describe its details. In your message, say in one short clause what you have ready for them (never that it is done, sent or added). Do not call this tool again for the same thing.'
const ENOUGH = 'Two actions are already prepared in this turn — that is the limit. Leave this one out.'
const TOO_LONG =
  'That is too long to show the user in full for approval, so nothing was prepared. Make it shorter (a few short fields), or describe it in your message instead.'

export function isPreparable({ name, args }: ToolCall): boolean {
  const { mayBePrepared = false } = writingToolNamed(name) ?? {}
  return typeof mayBePrepared === 'function' ? mayBePrepared(args) : mayBePrepared
}

/** Adds the call to the prepared ones of the turn. The result tells the model whether that was possible. */
export function prepareCall(given: HeldCall, turn: Turn): ToolResult {
  const ready = writingToolNamed(given.name)?.prepare?.(given.args) ?? given
  if ('problem' in ready) return didNot(ready.problem)
  const call = { ...given, args: ready.args }
  if (describeCall(call, 'en').isClipped) return didNot(TOO_LONG)
  const callId = fingerprint(call)
  if (turn.prepared.some((prepared) => fingerprint(prepared) === callId)) return didNot(PREPARED)
  if (turn.prepared.length >= MOST_PER_RUN) return didNot(ENOUGH)
  turn.prepared.push({ ...call, ...marksOfTurn(turn) })
  return didNot(PREPARED)
}
