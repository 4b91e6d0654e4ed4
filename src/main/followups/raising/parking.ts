// Parks loops that the user has ignored for a long time. They stay in the ledger, but the user is no longer reminded of
// them.

import { logDecision } from '../../foundation/log/evaluation-log.ts'
import { closeLoop } from '../close-loop.ts'
import { changeLedger } from '../ledger.ts'
import type { FollowUpLoop } from '../loop.ts'
import { assessLoop, STOP_AFTER } from './assess-loop.ts'
import type { PlanContext, PlanEvent } from './plan-context.ts'
import { planContext } from './plan-context.ts'
import { planRaise } from './raise-plan.ts'

const DAY_MS = 24 * 60 * 60 * 1000

export function parkIgnoredLoops(events: PlanEvent[]): void {
  const parked = changeLedger((ledger) => {
    const context = planContext(ledger, events)
    return ledger.loops.flatMap((loop) => {
      const why = reasonToPark(loop, context)
      if (!why) return []
      closeLoop(loop, 'parked', why)
      return { what: loop.what, why }
    })
  })
  for (const loop of parked) logDecision('follow-ups', { kind: 'parked', ...loop })
}

/** Returns why a loop should be parked now, or null when it should stay open. */
export function reasonToPark(loop: FollowUpLoop, context: PlanContext): string | null {
  if (loop.status !== 'open') return null
  const { isEndless, grade, raises, unansweredDays } = assessLoop(loop, context)
  // A loop with a reminder to come stays open: the user may ignore it before three meetings and still need the
  // deadline.
  if (isEndless || planRaise(loop, context)) return null

  const quietSince = Math.max(raises.at(-1)?.at ?? 0, loop.touchedAt ?? 0, loop.updatedAt)
  const idleDays = (context.now - quietSince) / DAY_MS
  if (grade === 'passive') return idleDays > 21 ? 'never important enough to raise' : null
  if (grade === 'once') return idleDays > 14 ? 'raised once, no response' : null
  return unansweredDays >= STOP_AFTER && idleDays > 7 ? 'no response after the last call' : null
}
