// Who asks for a person or a project wants their page, and the latest pages that speak of them.

import type { KnowledgeEntity, WikiPageMeta } from '../../shared/contract/knowledge.ts'
import { entitiesInText } from '../knowledge/entity-links.ts'
import { placeValue } from './fuse.ts'
import type { IndexedPages } from './indexed-pages.ts'
import { pagesMentioning } from './mentions.ts'

const MAX_ENTITIES = 3
const MAX_MENTIONS = 5
/** The places in a ranking that these pages count as. */
const OWN_PAGE_PLACE = 1
const FIRST_MENTION_PLACE = 5

/** The pages of whom a question names, and what each is worth. Empty when the names can't be looked up. */
export async function pagesAbout(
  question: string,
  pages: IndexedPages,
): Promise<{ page: WikiPageMeta; value: number }[]> {
  const found: { page: WikiPageMeta; value: number }[] = []
  try {
    for (const entity of (await entitiesInText(question)).slice(0, MAX_ENTITIES)) {
      const own = pages.at(entity)
      if (own) found.push({ page: own, value: placeValue(OWN_PAGE_PLACE) })
      for (const [at, page] of (await mentionsOf(entity, pages)).entries()) {
        found.push({ page, value: placeValue(FIRST_MENTION_PLACE + at) })
      }
    }
  } catch (error) {
    console.warn('[search] people and projects are left out:', error)
  }
  return found
}

/** A search runs at each key press. */
const known = new WeakMap<IndexedPages, Map<KnowledgeEntity, WikiPageMeta[]>>()

/** The latest pages of others that mention somebody. */
async function mentionsOf(entity: KnowledgeEntity, pages: IndexedPages): Promise<WikiPageMeta[]> {
  const ofThese = known.get(pages) ?? new Map<KnowledgeEntity, WikiPageMeta[]>()
  known.set(pages, ofThese)
  const before = ofThese.get(entity)
  if (before) return before
  const mentions = await pagesMentioning(entity, pages, MAX_MENTIONS)
  const found = mentions.map(({ page }) => page)
  ofThese.set(entity, found)
  return found
}
