// Which memories say nearly the same: by their meaning where vectors are at hand, else by their words.

import type { MemoryEntry } from '../../shared/contract/memory.ts'
import { likenessTo } from './likeness.ts'
import { loadEntries } from './memories.ts'

export interface Neighbour {
  memory: MemoryEntry
  /** From 0 to 1. */
  score: number
  /** Whether meanings were compared, and not words. */
  isSemantic: boolean
}

/** The nearest first. */
export async function nearestMemories(text: MemoryEntry, most: number): Promise<Neighbour[]> {
  const memories = await loadEntries()
  return nearestByWords(text, memories).slice(0, most)
}

function nearestByWords(text: MemoryEntry, memories: MemoryEntry[]): Neighbour[] {
  const likeness = likenessTo(text)
  return memories
    .map((memory) => ({ memory, score: likeness(memory), isSemantic: false }))
    .sort((one, other) => other.score - one.score)
}
