// Finds knowledge pages from which questions during a meeting can be answered.

import type { WikiPageMeta } from '../../../src/shared/contract/wiki.ts'
import { DOC_SECTION } from '../../../src/shared/knowledge/page-place.ts'
import { isSearchable } from '../../../src/shared/words/searchable.ts'
import { ombrel } from '../../ombrel.ts'

const MOST = 8
/** Without a query, this many documents and as many other pages are offered. */
const NEWEST = 4

/** Returns the pages that match, or the newest ones while the query is too short. An empty `wiki` stands for all wikis. */
export async function findArticles(query: string, wiki: string): Promise<WikiPageMeta[]> {
  if (isSearchable(query)) {
    const hits = await ombrel.wiki.search({ query, ...(wiki && { scope: { wiki } }) })
    return hits.slice(0, MOST)
  }
  const pages = (await ombrel.wiki.list()).filter((page) => !wiki || page.wiki === wiki)
  const isDocument = ({ section }: WikiPageMeta) => section === DOC_SECTION
  return [
    ...pages.filter(isDocument).slice(0, NEWEST),
    ...pages.filter((page) => !isDocument(page)).slice(0, NEWEST),
  ]
}

/** How long to wait after the last letter before a search begins, in milliseconds. */
export const searchWait = (query: string) => (isSearchable(query) ? 200 : 0)
