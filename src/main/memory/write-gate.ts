// What stands between Ombrel and the memories that it would write by itself.

import type { MemoryEntry } from '../../shared/contract/memory.ts'
import { isForgotten } from './forgotten.ts'
import { type MemoryWriter, wasThrownAway } from './history.ts'
import { AGENT_SKILLS } from './own-names.ts'
import { isSensitive } from './private-topics.ts'

/** Whether this writer may write it. What the user asks for is always written. */
export function mayWrite(proposed: MemoryEntry, by: MemoryWriter, isNew: boolean): boolean {
  if (by === 'user') return true
  if (isNew && isSensitive(proposed)) return false
  if (proposed.name === AGENT_SKILLS) return true
  return !isForgotten(proposed) && !(isNew && wasThrownAway(proposed.name))
}
