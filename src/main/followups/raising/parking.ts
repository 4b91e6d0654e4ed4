// When a loop is put aside because nobody cares: it stays in the ledger, but no longer comes up.

import { logDecision } from '../../foundation/log/evaluation-log.ts'
import { closeLoop } from '../close-loop.ts'
import { changeLedger } from '../ledger.ts'
import type { FollowUpLoop } from '../loop.ts'
import type { PlanContext, PlanEvent } from './plan-context.ts'
import { planContext } from './plan-context.ts'
import { planRaise } from './raise-plan.ts'
import { STOP_AFTER, standingOf } from './standing.ts'

const DAY_MS = 24 * 60 * 60 * 1000

export function parkForgotten(events: PlanEvent[]): void {
  const parked = changeLedger((ledger) => {
    const context = planContext(ledger, events)
    return ledger.loops.flatMap((loop) => {
      const why = parkReason(loop, context)
      if (!why) return []
      closeLoop(loop, 'parked', why)
      return { what: loop.what, why }
    })
  })
  for (const loop of parked) logDecision('follow-ups', { kind: 'parked', ...loop })
}

/** Why the loop should be parked now; null when it should not. */
export function parkReason(loop: FollowUpLoop, context: PlanContext): string | null {
  if (loop.status !== 'open') return null
  const { isEvergreen, grade, raises, unansweredDays } = standingOf(loop, context)
  // Whoever ignored three words before meetings still wants to hear of the deadline.
  if (isEvergreen || planRaise(loop, context)) return null

  const quietSince = Math.max(raises.at(-1)?.at ?? 0, loop.touchedAt ?? 0, loop.updatedAt)
  const idleDays = (context.now - quietSince) / DAY_MS
  if (grade === 'passive') return idleDays > 21 ? 'never important enough to raise' : null
  if (grade === 'once') return idleDays > 14 ? 'raised once, no response' : null
  return unansweredDays >= STOP_AFTER && idleDays > 7 ? 'no response after the last call' : null
}
