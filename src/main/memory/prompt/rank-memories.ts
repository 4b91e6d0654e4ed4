// Puts the memories first that matter for a question. Each clue makes a list of its own, the best first, and what stands
// high in several of them wins.

import type { MemoryEntry } from '../../../shared/contract/memory.ts'
import type { DateWindow } from '../../../shared/dates/date-window.ts'
import { placeValue } from '../../search/fuse.ts'
import { createTextRanking } from '../../search/rank-texts.ts'
import { asksForTopicOf, isSensitive } from '../private-topics.ts'

export interface Clues {
  /** Whether a memory may be shown at all. */
  isWanted?: (memory: MemoryEntry) => boolean
  /** Names, the nearest by meaning first. */
  semantic?: string[]
  /** Names of those that belong to whom or what the question names. */
  related?: string[]
  /** The days that the question names. */
  window?: DateWindow | null
  /** By name: when a memory last helped, and how often it was said. */
  lastUsed?: (name: string) => number
  evidence?: (name: string) => number
}

const DAY_MS = 86_400_000
const RECENT_MS = 30 * DAY_MS
const STALE_MS = 60 * DAY_MS

// The first place of a list is worth 0.016, the second 0.00026 less: these weigh many places.
const TYPE_BOOST: Partial<Record<MemoryEntry['type'], number>> = {
  user: 0.006,
  preference: 0.006,
  decision: 0.004,
}
const STALE_PENALTY = 0.004
const EVIDENCE_BONUS = 0.002
const MOST_EVIDENCE_BONUS = 0.006

/** A finished project is no answer to these, but it is found by its name. */
const ASKS_FOR_CURRENT_WORK =
  /在做|在忙|忙什么|手上|进行中|正在|跟进中|working on|in progress|currently|ongoing|active project/i

const rankByWords = createTextRanking<MemoryEntry>(
  ({ name, aliases = [], description, body }) =>
    `${name.replaceAll('-', ' ')} ${aliases.join(' ')} ${description} ${body.slice(0, 400)}`,
)

export async function rankMemories(
  question: string,
  memories: MemoryEntry[],
  most: number,
  clues: Clues = {},
): Promise<MemoryEntry[]> {
  const { isWanted = () => true, semantic = [], related = [], window } = clues
  const hidesDone = ASKS_FOR_CURRENT_WORK.test(question)
  const pool = memories.filter((memory) => isWanted(memory) && !(hidesDone && memory.state === 'done'))
  const present = new Map(pool.map((memory) => [memory.name, memory]))
  const named = (names: string[]) => names.flatMap((name) => present.get(name) ?? [])
  const latest = (isMeant: (memory: MemoryEntry) => boolean) =>
    pool
      .filter(isMeant)
      .sort((one, other) => other.updatedAt - one.updatedAt)
      .slice(0, most)
  const isTopicAsked = asksForTopicOf(question)
  // Who asks for a client's budget is not told of a blood pressure only because it is the latest news.
  const mayBeNews = (memory: MemoryEntry) => !isSensitive(memory) || isTopicAsked(memory)
  const writtenIn = (from: number, to: number) =>
    latest((memory) => memory.updatedAt >= from && memory.updatedAt <= to && mayBeNews(memory))

  const withWords = await rankByWords(question, memories)
  const lists: [weight: number, memories: MemoryEntry[]][] = [
    [1, named(semantic)],
    [1.2, named(related).slice(0, most)],
    [1, withWords.filter(({ name }) => present.has(name)).slice(0, 3 * most)],
    [0.5, writtenIn(Date.now() - RECENT_MS, Number.POSITIVE_INFINITY)],
    // An allergy matters for a question about medicine, however old and without a word in common. Of money most people
    // ask for their work.
    [0.5, latest((memory) => memory.topic === 'health' && isTopicAsked(memory))],
    [1, window ? writtenIn(window.from, window.to) : []],
  ]
  const scores = new Map<MemoryEntry, number>()
  for (const [weight, list] of lists) {
    for (const [place, memory] of list.entries()) {
      scores.set(memory, (scores.get(memory) ?? 0) + weight * placeValue(place))
    }
  }
  return [...scores]
    .map(([memory, score]) => ({ memory, score: score + weightOf(memory, clues) }))
    .sort((one, other) => other.score - one.score)
    .slice(0, most)
    .map(({ memory }) => memory)
}

/** What counts for or against a memory whatever is asked. */
function weightOf(
  { name, type, updatedAt }: MemoryEntry,
  { lastUsed = () => 0, evidence = () => 1 }: Clues,
): number {
  const bonus = Math.min(MOST_EVIDENCE_BONUS, EVIDENCE_BONUS * Math.log2(Math.max(1, evidence(name))))
  const isStale = Date.now() - Math.max(updatedAt, lastUsed(name)) > STALE_MS
  return (TYPE_BOOST[type] ?? 0) + bonus - (isStale ? STALE_PENALTY : 0)
}
