// Decides whether a memory may be written. What the user asks for always may; what Ombrel learns by itself must not be
// private, nor something that the user has deleted.

import type { MemoryEntry } from '../../shared/contract/bot-memory.ts'
import { isForgotten } from './forgotten.ts'
import { type MemoryWriter, wasDeletedByHand } from './history.ts'
import { isSensitive } from './private-topics.ts'
import { AGENT_SKILLS } from './reserved-names.ts'

/** `old` is the memory as it is now, if there is one. */
export function mayWrite(proposed: MemoryEntry, by: MemoryWriter, old?: MemoryEntry): boolean {
  if (by === 'user') return true
  // Marking an existing memory as private is fine as long as its text stays the same.
  const isTextNew = proposed.body !== old?.body || proposed.description !== old.description
  if (isTextNew && isSensitive(proposed) && !(old && isSensitive(old))) return false
  if (proposed.name === AGENT_SKILLS) return true
  return !isForgotten(proposed) && !(!old && wasDeletedByHand(proposed.name))
}
