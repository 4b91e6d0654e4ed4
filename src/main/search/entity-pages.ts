// Who asks for a person or a project wants their page, and the latest pages that speak of them.

import type { KnowledgeEntity } from '../../shared/contract/knowledge.ts'
import type { CorpusFile } from '../knowledge/corpus.ts'
import { entitiesInText, entityBacklinks } from '../knowledge/entity-links.ts'
import type { IndexedPages } from './indexed-pages.ts'
import { placeValue } from './rank-pages.ts'

const MAX_ENTITIES = 3
const MAX_MENTIONS = 5
/** The places in a ranking that these pages count as. */
const OWN_PAGE_PLACE = 1
const FIRST_MENTION_PLACE = 5

/** The pages of whom a question names, and what each is worth. Empty when the names can't be looked up. */
export async function pagesAbout(
  question: string,
  pages: IndexedPages,
): Promise<{ page: CorpusFile; value: number }[]> {
  const found: { page: CorpusFile; value: number }[] = []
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

/** All pages may have to be read for a rare name, and a search runs at each key press. */
const known = new WeakMap<IndexedPages, Map<string, CorpusFile[]>>()

async function mentionsOf(entity: KnowledgeEntity, pages: IndexedPages): Promise<CorpusFile[]> {
  const key = `${entity.wiki}/${entity.relPath}`
  const ofThese = known.get(pages) ?? new Map<string, CorpusFile[]>()
  known.set(pages, ofThese)
  const before = ofThese.get(key)
  if (before) return before
  const hits = await entityBacklinks(entity.wiki, entity.relPath, MAX_MENTIONS)
  const mentions = hits.flatMap((hit) => pages.at(hit) ?? [])
  ofThese.set(key, mentions)
  return mentions
}
