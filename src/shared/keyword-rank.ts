// Ranks texts by the words of a question (BM25): a word says the more the rarer it is, and the more the larger a part of
// the text it makes up. A question costs only what it finds.

import { createTermLists, type Term, textIn, timesIn } from './term-lists.ts'

const K1 = 1.2
const B = 0.75

/** Texts that are known by a number each, from 0 on. */
export interface KeywordRanking {
  /** Answers the number of the text. */
  add(terms: Term[]): number
  remove(text: number): void
  /** By text: its score, 0 where no term occurs, and how often the terms do occur. */
  score(terms: Iterable<Term>): { scores: Float64Array; occurrences: Uint32Array }
  /** How many texts there are, and how many have been removed but still take room. */
  size(): { present: number; removed: number }
}

export function createKeywordRanking(): KeywordRanking {
  const lists = createTermLists()
  /** In terms; 0 for a text that was removed, which still stands in the lists. */
  const lengths: number[] = []
  let removed = 0
  let totalLength = 0

  /** How much more a term says than one that stands in every text. */
  function rarity(entries: Uint32Array): number {
    const having =
      removed > 0 ? entries.reduce((sum, entry) => sum + (lengths[textIn(entry)] ? 1 : 0), 0) : entries.length
    return Math.log(1 + (lengths.length - removed - having + 0.5) / (having + 0.5))
  }

  return {
    add(terms) {
      const text = lengths.length
      for (const term of terms) lists.note(term, text)
      lengths.push(terms.length)
      totalLength += terms.length
      return text
    },
    remove(text) {
      totalLength -= lengths[text]!
      lengths[text] = 0
      removed++
    },
    score(terms) {
      const scores = new Float64Array(lengths.length)
      const occurrences = new Uint32Array(lengths.length)
      const perLength = (K1 * B * (lengths.length - removed)) / totalLength
      for (const term of new Set(terms)) {
        const entries = lists.entriesOf(term)
        const weight = rarity(entries) * (K1 + 1)
        for (const entry of entries) {
          const text = textIn(entry)
          const length = lengths[text]!
          if (length === 0) continue
          const times = timesIn(entry)
          scores[text]! += (weight * times) / (times + K1 * (1 - B) + perLength * length)
          occurrences[text]! += times
        }
      }
      return { scores, occurrences }
    },
    size: () => ({ present: lengths.length - removed, removed }),
  }
}
