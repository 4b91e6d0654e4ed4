// Who asks about a company also wants the people there, and who asks about a person their projects.

import type { MemoryEntry } from '../../../shared/contract/memory.ts'
import { namedIn } from '../../../shared/text.ts'
import { namesOf } from '../../../shared/words/names-in-text.ts'
import { entitiesInText } from '../../knowledge/entity-links.ts'

/**
 * The names of the memories of whom and what a question names, then of those that mention them, then of those that mention
 * the people and projects of the knowledge base that it names.
 */
export async function relatedByEntity(question: string, memories: MemoryEntry[]): Promise<string[]> {
  const isAskedFor = namedIn(question)
  const asked = memories.filter(
    ({ type, ...memory }) => ['person', 'org', 'project'].includes(type) && formsOf(memory).some(isAskedFor),
  )
  const known = await entitiesInText(question)
  const latestFirst = memories.toSorted((one, other) => other.updatedAt - one.updatedAt)
  const related = [
    ...asked,
    ...mentioning(asked.flatMap(formsOf), latestFirst),
    ...mentioning(known.flatMap(namesOf), latestFirst),
  ]
  return [...new Set(related.map(({ name }) => name))]
}

function formsOf({ name, aliases = [] }: Pick<MemoryEntry, 'name' | 'aliases'>): string[] {
  return [name.replaceAll('-', ' '), ...aliases]
}

function mentioning(names: string[], memories: MemoryEntry[]): MemoryEntry[] {
  if (names.length === 0) return []
  return memories.filter((memory) => {
    const text = [...formsOf(memory), memory.description, memory.body.slice(0, 600)].join(' ')
    return names.some(namedIn(text))
  })
}
