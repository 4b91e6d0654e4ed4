// Which pages speak of somebody or something. The index of words tells where it can be, and only those pages are read.

import type { KnowledgeEntity, WikiPageMeta } from '../../shared/contract/knowledge.ts'
import { samePage } from '../../shared/knowledge/page-place.ts'
import { mentionSearch, namesOf } from '../../shared/words/names-in-text.ts'
import { givingWay } from '../foundation/give-way.ts'
import { listEntities } from '../knowledge/entities.ts'
import { pageText } from '../knowledge/page-text.ts'
import type { IndexedPages } from './indexed-pages.ts'
import type { Term } from './term-lists.ts'
import { WHOLE_WORD } from './word-index/index-part.ts'
import { tokenize } from './words.ts'

export interface Mention<Found> {
  page: WikiPageMeta
  text: string
  found: Found
}

/** The latest of these pages in whose text something is found. */
export async function latestWith<Found>(
  pages: WikiPageMeta[],
  limit: number,
  find: (text: string, page: WikiPageMeta) => Found | null,
): Promise<Mention<Found>[]> {
  const giveWay = givingWay()
  const mentions: Mention<Found>[] = []
  for (const page of pages) {
    if (mentions.length === limit) break
    const text = pageText(page)
    const found = text === null ? null : find(text, page)
    if (found !== null) mentions.push({ page, text: text!, found })
    await giveWay()
  }
  return mentions
}

/** The latest pages of others that mention a person or project. */
export async function pagesMentioning(
  entity: KnowledgeEntity,
  pages: IndexedPages,
  limit: number,
): Promise<Mention<RegExpExecArray>[]> {
  const findName = mentionSearch(entity, await listEntities())
  const likely = await pagesNaming(namesOf(entity), pages)
  return latestWith(likely, limit, (text, page) => (samePage(page, entity) ? null : findName(text)))
}

/** The pages that may have one of these names, each by itself and not as a part of a word. */
export function pagesNaming(names: string[], pages: IndexedPages): Promise<WikiPageMeta[]> {
  const terms = names.map(termsWithin)
  return terms.some(({ length }) => length === 0) ? Promise.resolve(pages.all) : pages.having(terms)
}

/** What is no longer than this stands in one piece of the index. */
const REACH = 70

/**
 * The terms that the index has wherever a text has this name. There are none where words have no blanks between them, or where
 * they change beside others.
 */
export function termsWithin(name: string): Term[] {
  const start = name.length > REACH ? name.slice(0, REACH).replace(/[\p{L}\p{M}\p{N}_]+$/u, '') : name
  // "Wi-Fi" counts as "wifi" too, but not in "x-Wi-Fi".
  const terms = tokenize(start.replaceAll('-', ' '))
  return terms.filter((term) => typeof term === 'number' || WHOLE_WORD.test(term))
}
