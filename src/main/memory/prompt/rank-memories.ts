// Ranks memories by how relevant they are for a question. Each clue gives its own list, the best first, and the
// memories that are near the top of several lists win.

import type { MemoryEntry } from '../../../shared/contract/bot-memory.ts'
import type { DateWindow } from '../../../shared/dates/date-window.ts'
import { isReadFromCalendar } from '../../../shared/memory-source.ts'
import { placeValue } from '../../search/combine-rankings.ts'
import { createTextRanking } from '../../search/rank-texts.ts'
import { asksForTopicOf, isSensitive } from '../private-topics.ts'

export interface Clues {
  /** Whether a memory may be shown at all. */
  isWanted?: (memory: MemoryEntry) => boolean
  /** The names of memories whose meaning is like that of the question, the most similar first. */
  semantic?: string[]
  /** The names of memories about the people, companies and projects that the question names. */
  related?: string[]
  /** The days that the question names. */
  window?: DateWindow | null
  /** When a memory last helped to answer a question. */
  lastUsed?: (name: string) => number
  /** How often the content of a memory was said. */
  evidence?: (name: string) => number
}

const DAY_MS = 86_400_000
const RECENT_MS = 30 * DAY_MS
const STALE_MS = 60 * DAY_MS

// For comparison: the first place in a list is worth 0.016 and each further place about 0.00026 less, so these values
// make up for many places.
const TYPE_BOOST: Partial<Record<MemoryEntry['type'], number>> = {
  user: 0.006,
  preference: 0.006,
  decision: 0.004,
}
const STALE_PENALTY = 0.004
const EVIDENCE_BONUS = 0.002
const MOST_EVIDENCE_BONUS = 0.006

/** Questions about current work. Finished projects are left out for them. */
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
  // A private memory doesn't count as recent news unless its topic is asked about. Otherwise a question about a
  // client's budget could bring up the user's blood pressure.
  const mayBeNews = (memory: MemoryEntry) =>
    !isReadFromCalendar(memory.source) && (!isSensitive(memory) || isTopicAsked(memory))
  const writtenIn = (from: number, to: number) =>
    latest((memory) => memory.updatedAt >= from && memory.updatedAt <= to && mayBeNews(memory))

  const withWords = await rankByWords(question, memories)
  const lists: [weight: number, memories: MemoryEntry[]][] = [
    [1, named(semantic)],
    [1.2, named(related).slice(0, most)],
    [1, withWords.filter(({ name }) => present.has(name)).slice(0, 3 * most)],
    [0.5, writtenIn(Date.now() - RECENT_MS, Number.POSITIVE_INFINITY)],
    // All memories about health, for questions about health: an allergy matters for a question about medicine, even if
    // it is old and has no word in common. Money has no such list, since most questions about money are about work.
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

/** How much a memory is worth whatever the question is. */
function weightOf(
  { name, type, source, updatedAt }: MemoryEntry,
  { lastUsed = () => 0, evidence = () => 1 }: Clues,
): number {
  const bonus = Math.min(MOST_EVIDENCE_BONUS, EVIDENCE_BONUS * Math.log2(Math.max(1, evidence(name))))
  // "In 7 of your meetings" has a new date after each meeting, and tells little.
  const isStale = isReadFromCalendar(source) || Date.now() - Math.max(updatedAt, lastUsed(name)) > STALE_MS
  return (TYPE_BOOST[type] ?? 0) + bonus - (isStale ? STALE_PENALTY : 0)
}
