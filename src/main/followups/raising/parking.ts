// When a loop is put aside because nobody cares: it stays in the ledger, but no longer comes up.

import type { FollowUpLoop, PlanContext } from '../loop.ts'
import { planRaise } from './raise-plan.ts'
import { STOP_AFTER, standingOf } from './standing.ts'

const DAY_MS = 24 * 60 * 60 * 1000

/** Why the loop should be parked now; null when it should not. */
export function parkReason(loop: FollowUpLoop, context: PlanContext): string | null {
  const standing = standingOf(loop, context)
  // Whoever ignored three words before meetings still wants to hear of the deadline.
  const isToCome = standing.isEvergreen || planRaise(loop, context)
  if (loop.status !== 'open' || isToCome) return null

  const { grade, raises, unansweredDays } = standing
  const quietSince = Math.max(raises.at(-1)?.at ?? 0, loop.touchedAt ?? 0, loop.updatedAt)
  const idleDays = (context.now - quietSince) / DAY_MS
  if (grade === 'passive') return idleDays > 21 ? 'never important enough to raise' : null
  if (grade === 'once') return idleDays > 14 ? 'raised once, no response' : null
  return unansweredDays >= STOP_AFTER && idleDays > 7 ? 'no response after the last call' : null
}
