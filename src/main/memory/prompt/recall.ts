// Finds the memories that are relevant for a question, by collecting the clues and ranking the memories with them.

import type { MemoryEntry } from '../../../shared/contract/bot-memory.ts'
import type { DateWindow } from '../../../shared/dates/date-window.ts'
import { loadEvidence } from '../evidence.ts'
import { nearestByMeaning } from '../neighbours.ts'
import { rankMemories } from './rank-memories.ts'
import { relatedByEntity } from './related-memories.ts'
import { loadUsage } from './usage.ts'

/** How long an answer may be held up by computing the vector of the question. */
const PATIENCE_MS = 400

interface Recalled {
  /** The most relevant first. */
  memories: MemoryEntry[]
  /** Whether memories were compared by meaning too, and not only by words. */
  semantic: boolean
}

export async function rankForQuery(
  question: string,
  memories: MemoryEntry[],
  most: number,
  window: DateWindow | null,
  isWanted?: (memory: MemoryEntry) => boolean,
): Promise<Recalled> {
  const [nearest, related] = await Promise.all([
    nearestByMeaning(question, memories, PATIENCE_MS),
    relatedByEntity(question, memories).catch(() => []),
  ])
  const semantic = nearest?.slice(0, 3 * most).map(({ memory }) => memory.name)
  const usage = loadUsage()
  const evidence = loadEvidence()
  const ranked = await rankMemories(question, memories, most, {
    isWanted,
    semantic,
    related,
    window,
    lastUsed: (name) => usage.get(name)?.lastUsedAt ?? 0,
    evidence: (name) => evidence.get(name)?.count ?? 1,
  })
  return { memories: ranked, semantic: semantic !== undefined }
}
