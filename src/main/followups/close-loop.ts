// How a loop leaves the open state, and how it comes back.

import { clip } from '../../shared/text.ts'
import type { FollowUpLoop, ResolvedLoop } from './loop.ts'

const WHY_CHARS = 160

export function closeLoop(
  loop: FollowUpLoop,
  status: Exclude<FollowUpLoop['status'], 'open'>,
  why: string,
  now = Date.now(),
): void {
  Object.assign(loop, { status, closedAt: now, updatedAt: now, closedWhy: clip(why, WHY_CHARS) })
}

/** The user wants it open, so it counts as spoken of. */
export function reopenLoop(loop: FollowUpLoop, now = Date.now()): void {
  Object.assign(loop, { status: 'open', touchedAt: now, updatedAt: now })
  delete loop.closedAt
  delete loop.closedWhy
}

/** Closes the open loops that a text has settled, and answers what they were about. */
export function closeResolved(loops: FollowUpLoop[], resolved: ResolvedLoop[], otherwise: string): string[] {
  return resolved.flatMap(({ id, why }) => {
    const loop = loops.find((other) => other.id === id && other.status === 'open')
    if (!loop) return []
    closeLoop(loop, 'done', why || otherwise)
    return loop.what
  })
}
