// What the calendar and the recorded meetings may add to the memories.

import { excerpt, inOneLine, NO_LETTERS } from '../../../shared/text.ts'
import type { MemorySaveInput } from '../../memory/change-memories.ts'
import { normalizeName } from '../../memory/memory-file.ts'

export interface MemoryCandidate extends MemorySaveInput {
  description: string
  body: string
  expires: string
  aliases: string[]
  people?: string[]
}

const TITLE_CHARS = 80
const NAME_CHARS = 50

export function cleanTitle(title: string): string {
  return excerpt(inOneLine(title), 0, TITLE_CHARS)
}

/**
 * Names a memory after what it is about. The same text has to give the same name in every night, or the memories would
 * fill up with copies.
 */
export function candidateName(kind: string, about: string): string {
  return normalizeName(`${kind}-${excerpt(about.replace(NO_LETTERS, ' ').trim(), 0, NAME_CHARS)}`)
}

/** Returns the texts that occur most often, each once. Of texts that occur equally often, the first comes first. */
export function mostFrequent(texts: string[], most: number): string[] {
  const counts = new Map<string, number>()
  for (const text of texts) counts.set(text, (counts.get(text) ?? 0) + 1)
  const ranked = [...counts].sort(([, one], [, other]) => other - one)
  return ranked.slice(0, most).map(([text]) => text)
}

/** Keeps the first of several candidates that would overwrite each other. */
export function withUniqueNames(candidates: MemoryCandidate[]): MemoryCandidate[] {
  const seen = new Set<string>()
  return candidates.filter(({ name }) => !seen.has(name) && seen.add(name))
}
