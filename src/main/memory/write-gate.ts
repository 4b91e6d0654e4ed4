// What stands between Ombrel and the memories that it would write by itself.

import type { MemoryEntry } from '../../shared/contract/memory.ts'
import { isForgotten } from './forgotten.ts'
import type { MemoryWriter } from './history.ts'
import { isSensitive } from './private-topics.ts'

/** Written by Ombrel about itself: it stays right whatever the user deletes. */
export const AGENT_SKILLS = 'agent-skills'

/** A list that is written anew with each new address, and that the oldest leave. */
export const CONTACTS = 'contacts-from-chat'

/** So begin the names of rules that every summary follows. */
export const SUMMARY_STYLE = 'summary-style-'

/** Whether this writer may write it. What the user asks for is always written. */
export function mayWrite(proposed: MemoryEntry, by: MemoryWriter, isNew: boolean): boolean {
  if (by === 'user') return true
  if (isNew && isSensitive(proposed)) return false
  return proposed.name === AGENT_SKILLS || !isForgotten(proposed)
}
