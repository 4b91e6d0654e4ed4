// Finds memories by the people, companies and projects that a question names. A question about a company also finds the
// people who work there, and a question about a person finds their projects.

import type { MemoryEntry } from '../../../shared/contract/bot-memory.ts'
import { namedIn } from '../../../shared/words/mentions.ts'
import { namesOf } from '../../../shared/words/names-in-text.ts'
import { entitiesInText } from '../../knowledge/people-and-projects/entity-links.ts'

/**
 * Returns names of memories: first those about the people and things that the question names, then those that mention
 * them, then those that mention people and projects of the knowledge base that the question names.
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
