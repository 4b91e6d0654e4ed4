// Finds the memories that are most like a text or another memory: by meaning when there are vectors, otherwise by
// words.

import type { MemoryEntry } from '../../shared/contract/bot-memory.ts'
import { inTime } from '../../shared/in-time.ts'
import { embedTexts } from '../search/meaning/embed.ts'
import { getSemanticStatus } from '../search/meaning/index-status.ts'
import { likenessTo } from './likeness.ts'
import { loadMemories, readMemory } from './memories.ts'
import { type MemoryVectors, memoryText, memoryVectors } from './memory-vectors.ts'

export interface Neighbour {
  memory: MemoryEntry
  /** From 0 to 1. */
  score: number
  /** Whether meanings were compared, and not words. */
  isSemantic: boolean
}

/** Two memories whose words are at least this much alike say the same thing. */
export const SAME_IN_WORDS = 0.55

const SAVE_PATIENCE_MS = 8000
/** The share of memories that need a vector. With fewer, the most similar memory might be one without a vector. */
const MIN_COVERAGE = 0.8

/** Returns the memories that are most like one that is not saved yet, the most similar first. */
export async function nearestMemories(candidate: MemoryEntry, most: number): Promise<Neighbour[]> {
  const memories = await loadMemories()
  const byMeaning = await nearestByMeaning(memoryText(candidate), memories, SAVE_PATIENCE_MS)
  const byWords = nearestByWords(candidate, memories)
  // A correction may mean something else in nearly the same words, and what was saved a moment ago has no vector yet.
  const same = byWords.filter(({ score }) => score >= SAME_IN_WORDS)
  const others = (byMeaning ?? byWords).filter(({ memory }) => !same.some((one) => one.memory === memory))
  const nearest = [...same, ...others].slice(0, most)
  // Whoever uses the name of a memory may mean that one, however little it says the same.
  const namesake = byWords.filter(({ memory }) => memory.name === candidate.name)
  return [...nearest, ...namesake.filter(({ memory }) => !nearest.some((one) => one.memory === memory))]
}

const MOST_NEIGHBOURS = 3

/** Returns the memories that are most like a saved one, the most similar first. */
export async function memoryNeighborsOf(name: string): Promise<Neighbour[]> {
  const memory = readMemory(name)
  if (!memory) return []
  const others = (await loadMemories()).filter((other) => other.name !== memory.name)
  const vectors = await memoryVectors()
  const vector = vectors.get(memory.name)?.vector
  return (vector ? nearestTo(vector, others, vectors) : nearestByWords(memory, others)).slice(
    0,
    MOST_NEIGHBOURS,
  )
}

/**
 * Returns the memories by how alike their meaning is to a text, the most similar first. Returns null when too few
 * memories have vectors, or when the text's own vector takes longer than `patienceMs`.
 */
export async function nearestByMeaning(
  text: string,
  memories: MemoryEntry[],
  patienceMs: number,
): Promise<Neighbour[] | null> {
  const vectors = await memoryVectors()
  const known = memories.filter(({ name }) => vectors.has(name)).length
  const isFetching = getSemanticStatus().phase === 'downloading'
  if (known === 0 || known < MIN_COVERAGE * memories.length || isFetching) return null
  const made = await inTime(patienceMs, embedTexts('query', [text]))
  return made && nearestTo(made[0]!, memories, vectors)
}

function nearestTo(vector: Float32Array, memories: MemoryEntry[], vectors: MemoryVectors): Neighbour[] {
  const scored = memories.flatMap((memory) => {
    const other = vectors.get(memory.name)?.vector
    return other ? { memory, score: cosine(vector, other), isSemantic: true } : []
  })
  return nearestFirst(scored)
}

/** The cosine of the angle between two vectors. All of them have the length 1, so the dot product is enough. */
function cosine(one: Float32Array, other: Float32Array): number {
  let sum = 0
  for (let at = 0; at < one.length; at++) sum += one[at]! * other[at]!
  return sum
}

function nearestByWords(text: MemoryEntry, memories: MemoryEntry[]): Neighbour[] {
  const likeness = likenessTo(text)
  const scoreOf = (memory: MemoryEntry) => (memory.body && memory.body === text.body ? 1 : likeness(memory))
  return nearestFirst(memories.map((memory) => ({ memory, score: scoreOf(memory), isSemantic: false })))
}

function nearestFirst(neighbours: Neighbour[]): Neighbour[] {
  return neighbours.sort((one, other) => other.score - one.score)
}
