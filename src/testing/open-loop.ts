import type { FollowUpLoop } from '../main/followups/loop.ts'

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
