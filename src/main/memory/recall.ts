// Finds the memories that matter for a question.

import type { MemoryEntry } from '../../shared/contract/memory.ts'
import type { DateWindow } from '../../shared/date-window.ts'
import { loadEvidence } from './evidence.ts'
import { loadEntries } from './memories.ts'
import { rankMemories } from './rank-memories.ts'
import { relatedByEntity } from './related-memories.ts'
import { loadUsage } from './usage.ts'

/** The best first. */
export async function rankForQuery(
  question: string,
  most: number,
  window: DateWindow | null,
  isWanted: (memory: MemoryEntry) => boolean = () => true,
): Promise<MemoryEntry[]> {
  const memories = await loadEntries()
  // The related names only help the ranking. If finding them fails, the question is still answered
  // without them.
  const related = await relatedByEntity(question, memories).catch(() => [])
  const usage = loadUsage()
  const evidence = loadEvidence()
  return rankMemories(question, memories, most, {
    isWanted,
    related,
    window,
    // A memory without recorded use gets 0, which is older than any real time of use.
    lastUsed: (name) => usage.get(name)?.lastUsedAt ?? 0,
    // A memory without a stored count is taken as said once.
    evidence: (name) => evidence.get(name)?.count ?? 1,
  })
}
