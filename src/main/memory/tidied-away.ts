// The memories that the tidying at night has deleted: it has joined them with others, or took them for trifles. The user can bring
// back each of them.

import type { TidiedMemory } from '../../shared/contract/bot-memory.ts'
import { isForgotten } from './forgotten.ts'
import { deletedAtNight, latestVersion } from './history.ts'
import { readMemory } from './memories.ts'
import { parseMemoryFile } from './memory-file.ts'

/** The first night may join some hundred memories of an earlier version. */
const MOST_LISTED = 300

/** Returns those that are still away, the latest first, without what the user has deleted since then. */
export function listTidiedAway(): TidiedMemory[] {
  const { away, byUser } = deletedAtNight()
  const deleted = [...byUser].map((name) => latestVersion(name)?.page ?? '')
  return away.slice(0, MOST_LISTED).flatMap((name) => {
    const version = latestVersion(name)
    if (!version || readMemory(name)) return []
    const memory = parseMemoryFile(name, version.page, version.updatedAt)
    const { description, body } = memory
    // The user may have deleted the memory with which this one was joined.
    const isDeleted = isForgotten(memory) || deleted.some((page) => page.includes(body || description))
    return isDeleted ? [] : [{ ...version, description: description || body }]
  })
}
