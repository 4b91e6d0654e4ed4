// The memories that the tidying at night has deleted: it has joined them with others, or took them for trifles. The user can bring
// back each of them.

import type { TidiedMemory } from '../../shared/contract/memory.ts'
import { isForgotten } from './forgotten.ts'
import { deletedAtNight, latestVersion } from './history.ts'
import { readMemory } from './memories.ts'
import { parseMemoryFile } from './memory-file.ts'

const MOST_SHOWN = 30

/** Returns those that are still away, the latest first. What is like a memory that the user has deleted stays out of sight. */
export function listTidiedAway(): TidiedMemory[] {
  return deletedAtNight()
    .away.flatMap((name) => {
      const version = latestVersion(name)
      if (!version || readMemory(name)) return []
      const memory = parseMemoryFile(name, version.page, version.updatedAt)
      return isForgotten(memory) ? [] : [{ ...version, description: memory.description || memory.body }]
    })
    .slice(0, MOST_SHOWN)
}
