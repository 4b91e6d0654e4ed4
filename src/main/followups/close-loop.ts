// How a loop leaves the open state, and how it comes back.

import { clip } from '../../shared/text.ts'
import type { FollowUpLoop } from './loop.ts'

const WHY_CHARS = 160

/** What was put aside no longer comes up, and can still be done. */
export function isUnsettled({ status }: FollowUpLoop): boolean {
  return status === 'open' || status === 'parked'
}

/** A file that was edited by hand may not say it. */
export function closedAt(loop: FollowUpLoop): number {
  return loop.closedAt ?? loop.updatedAt
}

export function closeLoop(
  loop: FollowUpLoop,
  status: Exclude<FollowUpLoop['status'], 'open'>,
  why: string,
): void {
  const now = Date.now()
  Object.assign(loop, { status, closedAt: now, updatedAt: now, closedWhy: clip(why, WHY_CHARS) })
}

/** The user wants it open, so it counts as spoken of. */
export function reopenLoop(loop: FollowUpLoop): void {
  const now = Date.now()
  Object.assign(loop, { status: 'open', touchedAt: now, updatedAt: now })
  delete loop.closedAt
  delete loop.closedWhy
}
