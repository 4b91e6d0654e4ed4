// Finds pages about the people and projects that a question names: their own page, and the latest pages that mention them.

import type { KnowledgeEntity, WikiPageMeta } from '../../shared/contract/wiki.ts'
import { entitiesInText } from '../knowledge/people-and-projects/entity-links.ts'
import { placeValue } from './combine-rankings.ts'
import type { IndexedPages } from './indexed-pages.ts'
import { pagesMentioning } from './pages-mentioning.ts'

const MAX_ENTITIES = 3
const MAX_MENTIONS = 5
/** The pages of a person or project count as if a ranking had them in these places. */
const OWN_PAGE_PLACE = 1
const FIRST_MENTION_PLACE = 5

/** Returns these pages, and what each adds to its score. Empty when the people and projects can't be read. */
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

/** The mentions that were found already, since a search runs at each key press. */
const knownMentions = new WeakMap<IndexedPages, Map<KnowledgeEntity, WikiPageMeta[]>>()

/** Returns the latest pages that mention a person or project, without their own page. */
async function mentionsOf(entity: KnowledgeEntity, pages: IndexedPages): Promise<WikiPageMeta[]> {
  const known = knownMentions.get(pages) ?? new Map<KnowledgeEntity, WikiPageMeta[]>()
  knownMentions.set(pages, known)
  const before = known.get(entity)
  if (before) return before
  const mentions = await pagesMentioning(entity, pages, MAX_MENTIONS)
  const found = mentions.map(({ page }) => page)
  known.set(entity, found)
  return found
}
