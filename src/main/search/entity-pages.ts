// Who asks for a person or a project wants their page, and the latest pages that speak of them.

import type { KnowledgeEntity } from '../../shared/contract/knowledge.ts'
import { mentionSearch } from '../../shared/words/names-in-text.ts'
import { givingWay } from '../foundation/give-way.ts'
import type { CorpusFile } from '../knowledge/corpus.ts'
import { listEntities } from '../knowledge/entities.ts'
import { entitiesInText } from '../knowledge/entity-links.ts'
import { placeValue } from './fuse.ts'
import type { IndexedPages } from './indexed-pages.ts'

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

/** For a rare name all pages have to be read, and a search runs at each key press. */
const known = new WeakMap<IndexedPages, Map<KnowledgeEntity, CorpusFile[]>>()

/** The latest pages of others that mention somebody. */
async function mentionsOf(entity: KnowledgeEntity, pages: IndexedPages): Promise<CorpusFile[]> {
  const ofThese = known.get(pages) ?? new Map<KnowledgeEntity, CorpusFile[]>()
  known.set(pages, ofThese)
  const before = ofThese.get(entity)
  if (before) return before

  const findName = mentionSearch(entity, await listEntities())
  const giveWay = givingWay()
  const own = pages.at(entity)
  const mentions: CorpusFile[] = []
  for (const page of pages.all) {
    if (mentions.length === MAX_MENTIONS) break
    if (page !== own && findName(page.content)) mentions.push(page)
    await giveWay()
  }
  ofThese.set(entity, mentions)
  return mentions
}
