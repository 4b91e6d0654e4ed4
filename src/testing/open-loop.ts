import type { FollowUpLoop } from '../main/followups/loop.ts'
import type { PlanContext } from '../main/followups/raising/plan-context.ts'

/** An open loop that was found at this local time and of which the user hasn't been reminded yet. */
export function openLoop(found: string, fields: Partial<FollowUpLoop> = {}): FollowUpLoop {
  const createdAt = new Date(found).getTime()
  return {
    id: 'abcdefgh',
    what: 'Send Lena the contract',
    kind: 'mine',
    origin: 'explicit',
    stakes: 2,
    confidence: 0.9,
    evidence: [],
    status: 'open',
    createdAt,
    updatedAt: createdAt,
    raises: [],
    ...fields,
  }
}

/** The context for planning reminders of loops at this local time, on a day without meetings. */
export function planAt(now: string, fields: Partial<PlanContext> = {}): PlanContext {
  return { now: new Date(now).getTime(), events: [], mode: 'live', ...fields }
}
