// Ranks texts by the words of a question (BM25): rare words count more than common ones, and a word counts more in a
// short text than in a long one.

import { createTermLists, type Term, textNumberIn, timesIn } from './term-lists.ts'

const K1 = 1.2
const B = 0.75

/** Returns how much a term counts. It occurs in `having` of all `texts`: the fewer these are, the more it counts. */
export function rarityOf(having: number, texts: number): number {
  return Math.log(1 + (texts - having + 0.5) / (having + 0.5))
}

/**
 * Returns a function that says how much a term counts in a text, by its occurrences and by the length of the text. Each further
 * occurrence adds less than the one before.
 */
export function weighingFor(texts: number, totalLength: number): (times: number, length: number) => number {
  const perTerm = (K1 * B * texts) / totalLength
  return (times, length) => (times * (K1 + 1)) / (times + K1 * (1 - B) + perTerm * length)
}

interface TextScores {
  /** The score of each text. 0 where no term occurs. */
  scores: Float64Array
  /** How often the terms occur in each text. */
  occurrences: Uint32Array
  /** Returns the term that adds most to the score of a text. Must be called before the next text is added. */
  strongest(text: number): Term
}

/** Ranks texts. Each text has a number, and the first is 0. */
export interface KeywordRanking {
  /** Returns the number of the text. */
  add(terms: Term[]): number
  remove(text: number): void
  score(terms: Term[]): TextScores
  /** Returns how many texts there are, and how many were removed but still take up memory. */
  size(): { present: number; removed: number }
}

export function createKeywordRanking(): KeywordRanking {
  const lists = createTermLists()
  /** The length of each text in terms. 0 for a removed text, which is still in the lists. */
  const lengths: number[] = []
  let removed = 0
  let totalLength = 0

  function rarity(entries: Uint32Array): number {
    let having = entries.length
    if (removed > 0) for (const entry of entries) if (lengths[textNumberIn(entry)] === 0) having--
    return rarityOf(having, lengths.length - removed)
  }

  /** Returns a function that says how much an entry of a list counts. */
  function weighing(): (entry: number) => number {
    const weigh = weighingFor(lengths.length - removed, totalLength)
    return (entry) => weigh(timesIn(entry), lengths[textNumberIn(entry)]!)
  }

  return {
    add(terms) {
      const text = lengths.length
      for (const term of terms) lists.add(term, text)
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
      const weigh = weighing()
      const sought = [...new Set(terms)].map((term) => {
        const entries = lists.entriesOf(term)
        return { term, entries, weight: rarity(entries) }
      })
      for (const { entries, weight } of sought) {
        for (const entry of entries) {
          const text = textNumberIn(entry)
          if (lengths[text] === 0) continue
          scores[text]! += weight * weigh(entry)
          occurrences[text]! += timesIn(entry)
        }
      }
      return {
        scores,
        occurrences,
        strongest(text) {
          const shares = sought.map(({ entries, weight }) => {
            const entry = entryOf(entries, text)
            return entry === undefined ? 0 : weight * weigh(entry)
          })
          return sought[shares.indexOf(shares.reduce((one, other) => Math.max(one, other)))]!.term
        },
      }
    },
    size: () => ({ present: lengths.length - removed, removed }),
  }
}

/** Returns the entry for a text. The entries are sorted by text. */
function entryOf(entries: Uint32Array, text: number): number | undefined {
  let from = 0
  let to = entries.length
  while (from < to) {
    const middle = (from + to) >>> 1
    if (textNumberIn(entries[middle]!) < text) from = middle + 1
    else to = middle
  }
  const entry = entries[from]
  return entry !== undefined && textNumberIn(entry) === text ? entry : undefined
}
