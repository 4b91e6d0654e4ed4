// The words of all knowledge pages: which pages there are, and the best ones for a question.

import { existsSync, rmSync } from 'node:fs'
import { errMsg } from '../../../shared/text.ts'
import { givingWay } from '../../foundation/give-way.ts'
import { readPageText } from '../../knowledge/page-text.ts'
import { rarityOf, weighingFor } from '../keyword-rank.ts'
import type { Term } from '../term-lists.ts'
import { wordOf } from '../words.ts'
import { type IndexFile, openIndexFile, UselessIndex, writeIndexFile } from './index-file.ts'
import { type IndexedPage, type IndexPart, type Places, WHOLE_WORD } from './index-part.ts'
import { createRecentPages, type RecentPages } from './recent-pages.ts'

export type PageFile = Pick<IndexedPage, 'number' | 'path' | 'version' | 'mtime'>

export interface WordHit {
  /** Of the page. */
  number: number
  score: number
  /** How often the words stand in the page. */
  hits: number
  /** The word that counts most, and where the text stands in the page that has it. */
  word: string
  begin: number
  end: number
}

export interface WordIndex {
  /** Takes in these pages and forgets others. The first time, `added` are all pages that there are. */
  update(added: PageFile[], gone: number[], progress: (left: number) => void): Promise<void>
  /** The best pages, the best first; of equal ones the latest. With `wanted`, only pages with these numbers. */
  find(terms: Term[], limit: number, wanted?: Set<number>): WordHit[]
  /** The pages in which all terms of one of these lists stand close together. */
  pagesWith(anyOf: Term[][]): number[]
  /** Reads anew what stood in a damaged file. Whoever asks for it finds out by a `UselessIndex`. */
  mend(): Promise<void>
  /** Closes the file once all that goes there has been written. */
  close(): Promise<void>
}

/** While thousands of pages are taken in, so many texts are held in memory, or this share of those in the file. */
const MOST_RECENT = 200_000
const MOST_RECENT_SHARE = 0.25
/** Afterwards so many, or this share: the next start has to take them in anew. */
const FEW_RECENT = 2000
const FEW_RECENT_SHARE = 0.01

export function openWordIndex(file: string): WordIndex {
  let written: IndexFile | null = null
  /** What the file doesn't have. Pages come into the last one; those before it are being written. */
  let recent: RecentPages[] = [createRecentPages()]
  const pages = new Map<number, { page: IndexedPage; part: IndexPart }>()
  /** Of all texts that count in a ranking. */
  let [texts, totalLength] = [0, 0]

  const parts = (): IndexPart[] => (written ? [written, ...recent] : recent)

  function count({ lengths }: IndexPart, { first, end }: IndexedPage, sign: 1 | -1): void {
    for (let text = first; text < end; text++) {
      if (lengths[text] === 0) continue
      texts += sign
      totalLength += sign * lengths[text]!
    }
  }

  function keep(page: IndexedPage, part: IndexPart): void {
    pages.set(page.number, { page, part })
    count(part, page, 1)
  }

  function leaveOut(page: IndexedPage, part: IndexPart): void {
    for (let text = page.first; text < page.end; text++) part.lengths[text] = 0
    page.number = -1
  }

  function forget(number: number): void {
    const known = pages.get(number)
    if (!known) return
    count(known.part, known.page, -1)
    leaveOut(known.page, known.part)
    pages.delete(number)
  }

  /** Returns which of these pages the file doesn't have as they are now. */
  function open(present: PageFile[]): PageFile[] {
    if (!existsSync(file)) return present
    try {
      written = openIndexFile(file)
    } catch (error) {
      console.warn(`[search] the pages are read anew: ${errMsg(error)}`)
      return present
    }
    const left = new Map(present.map((page) => [page.path, page]))
    for (const page of written.pages) {
      const now = left.get(page.path)
      if (now?.version === page.version) {
        left.delete(page.path)
        keep(Object.assign(page, now), written)
      } else leaveOut(page, written)
    }
    return [...left.values()]
  }

  async function takeIn(added: PageFile[], progress: (left: number) => void): Promise<void> {
    const giveWay = givingWay()
    for (const [at, page] of added.entries()) {
      const part = recent.at(-1)!
      keep(part.add(page, readPageText(page.path) ?? ''), part)
      progress(added.length - at - 1)
      await giveWay()
      if (isMore(MOST_RECENT, MOST_RECENT_SHARE)) await save()
    }
  }

  /** Whether there are more texts in memory alone than this, and than this share of those in the file. */
  function isMore(most: number, share: number): boolean {
    const inMemory = recent.reduce((sum, { lengths }) => sum + lengths.length, 0)
    return inMemory > Math.max(most, share * (written?.lengths.length ?? 0), leastToSave)
  }

  let saving: Promise<void> | null = null
  let leastToSave = 0
  let isDamaged = false
  let isOpen = false

  function save(): Promise<void> {
    saving ??= writeAll().finally(() => {
      saving = null
    })
    return saving
  }

  /** While it can't be written, what is new stays in memory, and the next start takes it in anew. */
  async function writeAll(): Promise<void> {
    const [leaving, before] = [recent.length, written]
    const all = parts()
    recent = [...recent, createRecentPages()]
    try {
      const kept = await writeIndexFile(file, all)
      const next = openIndexFile(file)
      for (const [at, page] of next.pages.entries()) {
        page.number = kept[at]!.number
        if (page.number < 0) leaveOut(page, next)
        else pages.set(page.number, { page, part: next })
      }
      written = next
      recent = recent.slice(leaving)
      before?.close()
      leastToSave = 0
    } catch (error) {
      isDamaged = error instanceof UselessIndex
      console.warn(`[search] the index of words can't be stored: ${errMsg(error)}`)
      leastToSave = 2 * recent.reduce((sum, { lengths }) => sum + lengths.length, 0)
    }
  }

  /** Only reading a block shows that it is damaged. */
  async function mend(): Promise<void> {
    await saving
    const lost = [...pages.values()].filter(({ part }) => part === written).map(({ page }) => ({ ...page }))
    console.warn(`[search] the index of words is damaged: ${lost.length} pages are read anew`)
    for (const { number } of lost) forget(number)
    written?.close()
    written = null
    isDamaged = false
    rmSync(file, { force: true })
    await takeIn(lost, () => {})
  }

  /** By text: what the terms count there, and which of them counts most. */
  function scoresIn(part: IndexPart) {
    const count = part.lengths.length
    return {
      scores: new Float64Array(count),
      occurrences: new Uint32Array(count),
      largest: new Float64Array(count),
      strongest: new Uint32Array(count),
    }
  }

  function find(sought: Term[], limit: number, wanted?: Set<number>): WordHit[] {
    const terms = [...new Set(sought)]
    const weigh = weighingFor(texts, totalLength)
    const all = parts().map((part) => ({ part, ...scoresIn(part) }))
    for (const [at, term] of terms.entries()) {
      const found = all.map((scored) => ({ ...scored, ...placesThatCount(scored.part, term) }))
      const rarity = rarityOf(
        found.reduce((sum, { having }) => sum + having, 0),
        texts,
      )
      for (const { part, places, scores, occurrences, largest, strongest } of found) {
        for (let place = 0; place < places.texts.length; place++) {
          const text = places.texts[place]!
          const length = part.lengths[text]!
          if (length === 0) continue
          const times = places.times[place]!
          const share = rarity * weigh(times, length)
          scores[text]! += share
          occurrences[text]! += times
          if (share <= largest[text]!) continue
          largest[text] = share
          strongest[text] = at
        }
      }
    }

    const best = all.flatMap((scored) =>
      bestTexts(scored.part, scored.scores, wanted).map((hit) => ({ ...hit, scored })),
    )
    best.sort(
      (one, other) =>
        other.score - one.score || other.page.mtime - one.page.mtime || one.page.number - other.page.number,
    )
    return best.slice(0, limit).map(({ page, text, score, scored: { part, occurrences, strongest } }) => ({
      number: page.number,
      score,
      hits: occurrences.subarray(page.first, page.end).reduce((sum, times) => sum + times, 0),
      word: wordOf(terms[strongest[text]!]!),
      begin: part.begins[text]!,
      end: part.ends[text]!,
    }))
  }

  return {
    async update(added, gone, progress) {
      for (const number of gone) forget(number)
      await takeIn(isOpen ? added : open(added), progress)
      isOpen = true
      if (isDamaged) await mend()
      if (isMore(FEW_RECENT, FEW_RECENT_SHARE)) void save()
    },
    mend,
    find,
    pagesWith: (anyOf) => parts().flatMap((part) => anyOf.flatMap((terms) => pagesIn(part, terms))),
    async close() {
      await saving
      written?.close()
    },
  }
}

function placesThatCount({ placesOf, lengths }: IndexPart, term: Term): { places: Places; having: number } {
  const places = placesOf(term)
  let having = 0
  for (const text of places.texts) if (lengths[text]! > 0) having++
  return { places, having }
}

/** The pages that have any of the terms, each with its best text. */
function bestTexts({ pages }: IndexPart, scores: Float64Array, wanted?: Set<number>) {
  const best: { page: IndexedPage; text: number; score: number }[] = []
  for (const page of pages) {
    if (page.number < 0 || page.first === page.end) continue
    let text = page.first
    for (let other = text + 1; other < page.end; other++) if (scores[other]! > scores[text]!) text = other
    const score = scores[text]!
    if (score > 0 && (!wanted || wanted.has(page.number))) best.push({ page, text, score })
  }
  return best
}

/** Returns the numbers of the pages with a text that has all of these terms. */
function pagesIn(part: IndexPart, terms: Term[]): number[] {
  /** How many of the terms a text has, of those that were looked at. */
  let having: Uint8Array | null = null
  let found: number[] = []
  for (const [before, term] of terms.entries()) {
    const lists = formsIn(part, term).map((form) => part.placesOf(form).texts)
    if (lists.every(({ length }) => length === 0)) return []
    having ??= new Uint8Array(part.lengths.length)
    found = []
    for (const texts of lists) {
      for (const text of texts) {
        if (having[text] !== before) continue
        having[text] = before + 1
        found.push(text)
      }
    }
  }
  const pages = new Set(found.map((text) => pageOf(part.pages, text)))
  return [...pages].map(({ number }) => number).filter((number) => number >= 0)
}

/** The pages are in the order of their texts. */
function pageOf(pages: IndexedPage[], text: number): IndexedPage {
  let [from, to] = [0, pages.length - 1]
  while (from < to) {
    const middle = (from + to) >>> 1
    if (pages[middle]!.end <= text) from = middle + 1
    else to = middle
  }
  return pages[from]!
}

/** The word itself, and the mixed ones that hold it. */
function formsIn(part: IndexPart, term: Term): Term[] {
  if (typeof term === 'number' || !WHOLE_WORD.test(term)) return [term]
  return [term, ...part.mixedWords().filter((word) => word.includes(term))]
}
