// Which of the actions that a run of the assistant has prepared are put before the user.

import type { ToolCall } from '../turn.ts'
import { fingerprint } from './fingerprint.ts'

/** What one run may prepare. */
export const MOST_PER_RUN = 2
const MOST_WAITING = 4

/** Of equal calls the first is taken, and none that waits already or that the user has refused. */
export function admit(calls: ToolCall[], waiting: { fp: string }[], refused: { fp: string }[]): ToolCall[] {
  const seen = new Set([...waiting, ...refused].map(({ fp }) => fp))
  const isNew = (call: ToolCall) => {
    const fp = fingerprint(call)
    return !seen.has(fp) && seen.add(fp)
  }
  return calls.filter(isNew).slice(0, Math.max(0, Math.min(MOST_PER_RUN, MOST_WAITING - waiting.length)))
}
