// Which of the actions that a run of the assistant has prepared are put before the user.

import type { ToolCall } from '../turn.ts'
import { fingerprint } from './fingerprint.ts'

/** What one run may prepare. */
export const MOST_PER_RUN = 2
const MOST_WAITING = 4
const REFUSAL_LIVES_MS = 14 * 24 * 60 * 60 * 1000

/** An action that the user did not want. */
export interface Refusal {
  fp: string
  at: number
}

export function isStanding({ at }: Refusal, now = Date.now()): boolean {
  return now - at < REFUSAL_LIVES_MS
}

/** Of equal calls the first is taken, and none that waits already or that the user refused in the last two weeks. */
export function admit(calls: ToolCall[], waiting: { fp: string }[], refusals: Refusal[]): ToolCall[] {
  const seen = new Set([...waiting, ...refusals.filter((refusal) => isStanding(refusal))].map(({ fp }) => fp))
  const isNew = (call: ToolCall) => {
    const fp = fingerprint(call)
    return !seen.has(fp) && seen.add(fp)
  }
  return calls.filter(isNew).slice(0, Math.max(0, Math.min(MOST_PER_RUN, MOST_WAITING - waiting.length)))
}
