// Pages of the user's knowledge that a meeting's questions can be answered from.

import type { WikiPageMeta } from '../../../src/shared/contract/knowledge.ts'
import { DOC_SECTION } from '../../../src/shared/knowledge/page-place.ts'
import { ombrel } from '../../ombrel.ts'

const SHORTEST_QUERY = 2
const MOST = 8
/** Of the documents and of the other pages, while nothing is looked for. */
const NEWEST = 4

/** What matches, or the newest pages until there is something to look for; `wiki` is empty for all of them. */
export async function findArticles(query: string, wiki: string): Promise<WikiPageMeta[]> {
  if (query.length >= SHORTEST_QUERY) {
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

export const searchWait = (query: string) => (query.length < SHORTEST_QUERY ? 0 : 200)
