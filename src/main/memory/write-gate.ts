// What stands between Ombrel and the memories that it would write by itself.

import type { MemoryEntry } from '../../shared/contract/memory.ts'
import { isForgotten } from './forgotten.ts'
import { type MemoryWriter, wasDeletedByHand } from './history.ts'
import { AGENT_SKILLS } from './own-names.ts'
import { isSensitive } from './private-topics.ts'

/** Whether this writer may write it. What the user asks for is always written. */
export function mayWrite(proposed: MemoryEntry, by: MemoryWriter, old?: MemoryEntry): boolean {
  if (by === 'user') return true
  // Nor does it add something private to a memory that was not: marking what stands there already is no news.
  const isNews = proposed.body !== old?.body || proposed.description !== old.description
  if (isNews && isSensitive(proposed) && !(old && isSensitive(old))) return false
  if (proposed.name === AGENT_SKILLS) return true
  return !isForgotten(proposed) && !(!old && wasDeletedByHand(proposed.name))
}
