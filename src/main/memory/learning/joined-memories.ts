// Finds out from which memories the tidying at night has made one. It keeps their texts word for word.

import type { MemoryEntry, MemoryVersion } from '../../../shared/contract/bot-memory.ts'
import { deletedAtNight, earlierVersions, lastWriter, latestVersion } from '../history.ts'
import { statementOf } from '../kept-words.ts'
import { parseMemoryFile } from '../memory-file.ts'

interface Part {
  version: MemoryVersion
  memory: MemoryEntry
}

function asPart(version: MemoryVersion): Part {
  return { version, memory: parseMemoryFile(version.name, version.page, version.updatedAt) }
}

/** Whether a memory has all lines of another one, one after the other. */
const isIn = (one: MemoryEntry, { memory }: Part) => `\n${one.body}\n`.includes(`\n${statementOf(memory)}\n`)

/** Returns the memories that the tidying at night has joined with others, or deleted as trifles. */
export function tidiedMemories(): Part[] {
  return deletedAtNight()
    .away.flatMap((name) => latestVersion(name) ?? [])
    .map(asPart)
}

/**
 * Returns a function that tells what is left of a memory without the parts that are meant: the other parts as they were before. Null if
 * nothing of it is meant.
 */
export function restWithout(
  isMeant: (memory: MemoryEntry) => boolean,
  tidied: Part[],
): (memory: MemoryEntry) => MemoryVersion[] | null {
  const [meant, others] = [true, false].map((is) => tidied.filter(({ memory }) => isMeant(memory) === is))
  return (memory) => {
    const restOf = (parts: Part[]) => parts.filter((part) => isIn(memory, part)).map(({ version }) => version)
    if (isMeant(memory)) return restOf(others!)
    const gone = meant!.filter((part) => isIn(memory, part))
    if (gone.length === 0 || lastWriter(memory.name) !== 'gardener') return null
    // Its own text from before may have been joined earlier, too.
    const own = earlierVersions(memory.name)
      .map(asPart)
      .find((part) => isIn(memory, part) && !gone.some((one) => isIn(part.memory, one)))
    const rest = restOf(own ? [own, ...others!] : others!)
    // Without any other part, the same words are there by chance.
    return rest.length > 0 ? rest : null
  }
}
