// Closes open loops and opens them again. What an open loop is stands in loop.ts.

import { clip } from '../../shared/text.ts'
import type { FollowUpLoop } from './loop.ts'

const WHY_CHARS = 160

/** Whether the matter is still to be done. A parked loop no longer comes up, but that doesn't mean it is done. */
export function isUnsettled({ status }: FollowUpLoop): boolean {
  return status === 'open' || status === 'parked'
}

/** Returns when a loop was closed, or last changed in case the file doesn't say when it was closed. */
export function closedAt(loop: FollowUpLoop): number {
  return loop.closedAt ?? loop.updatedAt
}

/** `at` is when the matter was settled, if that was earlier. What comes up later can open a new loop. */
export function closeLoop(
  loop: FollowUpLoop,
  status: Exclude<FollowUpLoop['status'], 'open'>,
  why: string,
  at = Date.now(),
): void {
  Object.assign(loop, { status, closedAt: at, updatedAt: Date.now(), closedWhy: clip(why, WHY_CHARS) })
}

export const REFUSED = 'the user asked not to be reminded'

/** Opens a loop again because the user wants that, which also counts as a reaction of the user to it. */
export function reopenLoop(loop: FollowUpLoop): void {
  const now = Date.now()
  Object.assign(loop, { status: 'open', touchedAt: now, updatedAt: now })
  delete loop.closedAt
  delete loop.closedWhy
}
