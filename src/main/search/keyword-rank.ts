// Ranks texts by the words of a question (BM25): a word says the more the rarer it is, and the more the larger a part of
// the text it makes up. A question costs only what it finds.

import { createTermLists, type Term, textIn, timesIn } from './term-lists.ts'

const K1 = 1.2
const B = 0.75

interface TextScores {
  /** By text, 0 where no term occurs. */
  scores: Float64Array
  /** How often the terms occur in each text. */
  occurrences: Uint32Array
  /** The term that adds most to the score of a text. */
  strongest(text: number): Term
}

/** Texts that are known by a number each, from 0 on. */
export interface KeywordRanking {
  /** Answers the number of the text. */
  add(terms: Term[]): number
  remove(text: number): void
  score(terms: Term[]): TextScores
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
    let having = entries.length
    if (removed > 0) for (const entry of entries) if (lengths[textIn(entry)] === 0) having--
    return Math.log(1 + (lengths.length - removed - having + 0.5) / (having + 0.5))
  }

  /** What an entry counts: more occurrences count less and less, and more in a short text. */
  function weighing(): (entry: number) => number {
    const perTerm = (K1 * B * (lengths.length - removed)) / totalLength
    return (entry) => {
      const times = timesIn(entry)
      return (times * (K1 + 1)) / (times + K1 * (1 - B) + perTerm * lengths[textIn(entry)]!)
    }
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
      const distinct = [...new Set(terms)]
      const scores = new Float64Array(lengths.length)
      const occurrences = new Uint32Array(lengths.length)
      const largest = new Float64Array(lengths.length)
      const strongest = new Uint32Array(lengths.length)
      const weigh = weighing()
      for (const [place, term] of distinct.entries()) {
        const entries = lists.entriesOf(term)
        const weight = rarity(entries)
        for (const entry of entries) {
          const text = textIn(entry)
          if (lengths[text] === 0) continue
          const share = weight * weigh(entry)
          scores[text]! += share
          occurrences[text]! += timesIn(entry)
          if (share <= largest[text]!) continue
          largest[text] = share
          strongest[text] = place
        }
      }
      return { scores, occurrences, strongest: (text) => distinct[strongest[text]!]! }
    },
    size: () => ({ present: lengths.length - removed, removed }),
  }
}
