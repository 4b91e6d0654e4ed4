// The words of all knowledge pages, in memory. A page counts by its best passage, whatever else stands in it.

import { splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { lowerCase } from '../../shared/text.ts'
import { givingWay } from '../foundation/give-way.ts'
import type { CorpusFile } from '../knowledge/corpus.ts'
import { chunkContent } from './chunks.ts'
import { createKeywordRanking } from './keyword-rank.ts'
import type { Term } from './term-lists.ts'
import { findWord, tokenize, wordOf } from './words.ts'

export interface KeywordHit<Page = CorpusFile> {
  page: Page
  score: number
  /** How often the words stand in the page. */
  hits: number
  /** Where the word that counts most stands in the page, or where its best passage begins; the length is then 0. */
  at: number
  length: number
}

type Page = Pick<CorpusFile, 'content'>

export interface KeywordIndex<P extends Page> {
  /** Takes in a page unless it is known. One that changed is another object. */
  add(page: P): void
  /** Forgets all pages but these, and answers whether any was added or forgotten since the last time. */
  keepOnly(pages: P[]): Promise<boolean>
  /** The best pages among those wanted, the best first. */
  find(terms: Term[], limit: number, isWanted: (page: P) => boolean): KeywordHit<P>[]
}

export function createKeywordIndex<P extends Page = CorpusFile>(): KeywordIndex<P> {
  let table = createTable<P>()
  let hasChanged = false

  return {
    add(page) {
      if (table.passages.has(page)) return
      table.add(page)
      hasChanged = true
    },
    async keepOnly(pages) {
      if (table.passages.size > pages.length) {
        const current = new Set(pages)
        for (const page of table.passages.keys()) if (!current.has(page)) table.remove(page)
        hasChanged = true
      }
      const { present, removed } = table.ranking.size()
      if (removed > present) {
        const next = createTable<P>()
        const giveWay = givingWay()
        for (const page of pages) {
          next.add(page)
          await giveWay()
        }
        table = next
      }
      const hadChanged = hasChanged
      hasChanged = false
      return hadChanged
    },
    find: (terms, limit, isWanted) => table.find(terms, limit, isWanted),
  }
}

function createTable<P extends Page>() {
  const ranking = createKeywordRanking()
  /** The numbers that a page's passages have in the ranking. */
  const passages = new Map<P, { first: number; end: number }>()
  /** By these numbers: where a passage begins in its page, and where it ends. */
  const begins: number[] = []
  const ends: number[] = []

  function add(page: P): void {
    const first = begins.length
    for (const [begin, end] of passagesIn(page.content)) {
      const terms = tokenize(page.content.slice(begin, end))
      if (terms.length === 0) continue
      ranking.add(terms)
      begins.push(begin)
      ends.push(end)
    }
    passages.set(page, { first, end: begins.length })
  }

  function remove(page: P): void {
    const { first, end } = passages.get(page)!
    for (let passage = first; passage < end; passage++) ranking.remove(passage)
    passages.delete(page)
  }

  function find(terms: Term[], limit: number, isWanted: (page: P) => boolean): KeywordHit<P>[] {
    const { scores, occurrences, strongest } = ranking.score(terms)
    const best: { page: P; score: number; passage: number; first: number; end: number }[] = []
    for (const [page, { first, end }] of passages) {
      let passage = first
      for (let other = first + 1; other < end; other++) if (scores[other]! > scores[passage]!) passage = other
      const score = first < end ? scores[passage]! : 0
      const isBetter = best.length < limit || score > best.at(-1)!.score
      if (score === 0 || !isBetter || !isWanted(page)) continue
      // Of pages that score the same, the one that came first stays before the other.
      const place = best.findIndex((other) => other.score < score)
      best.splice(place < 0 ? best.length : place, 0, { page, score, passage, first, end })
      best.length = Math.min(best.length, limit)
    }
    return best.map(({ page, score, passage, first, end }) => {
      const hits = occurrences.subarray(first, end).reduce((sum, times) => sum + times, 0)
      return { page, score, hits, ...placeOf(strongest(passage), page, passage) }
    })
  }

  function placeOf(term: Term, { content }: P, passage: number): { at: number; length: number } {
    const word = wordOf(term)
    const begin = begins[passage]!
    const at = findWord(lowerCase(content.slice(begin, ends[passage])), word)
    return at < 0 ? { at: begin, length: 0 } : { at: begin + at, length: word.length }
  }

  return { ranking, passages, add, remove, find }
}

/** The chunks, each with the headings right before it: who seeks a word that stands in a heading wants that page. */
function* passagesIn(content: string): Generator<[begin: number, end: number]> {
  let done = splitFrontmatter(content).head.length
  for (const { offset, text } of chunkContent(content)) {
    const end = offset + text.length
    yield [Math.min(offset, done), end]
    done = end
  }
  if (done < content.length) yield [done, content.length]
}
