import type { FollowUpLoop } from '../main/followups/loop.ts'
import type { PlanContext } from '../main/followups/raising/plan-context.ts'

/** A loop found at that local time, explicit and of ordinary weight, of which nothing was said yet. */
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

/** What loops are planned by at that local time, on a day without meetings. */
export function planAt(now: string, fields: Partial<PlanContext> = {}): PlanContext {
  return { now: new Date(now).getTime(), events: [], mode: 'live', ...fields }
}
