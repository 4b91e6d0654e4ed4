// Finds out which pages mention which people and projects.

import type {
  KnowledgeEntity,
  KnowledgeGraph,
  WikiPageMeta,
  WikiSearchHit,
} from '../../../shared/contract/wiki.ts'
import { splitFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { pageKey, SHARED_WIKI } from '../../../shared/knowledge/page-place.ts'
import { withoutComments } from '../../../shared/knowledge/shown-text.ts'
import { textForOthers } from '../../../shared/meetings/own-notes.ts'
import { excerpt, inOneLine, wordStart } from '../../../shared/text.ts'
import { givenNames, nameFinder } from '../../../shared/words/names-in-text.ts'
import { givingWay } from '../../foundation/give-way.ts'
import { withoutEvents } from '../journal.ts'
import { listWikiPages } from '../page-list.ts'
import { pageText } from '../page-text.ts'
import { isEntityPage, listEntities } from './entities.ts'

/** A search function for each list of people and projects, since building one takes time. */
const askedFor = new WeakMap<KnowledgeEntity[], ReturnType<typeof nameFinder<KnowledgeEntity>>>()

/**
 * Returns the people and projects that a text names, in the order of `listEntities`. A person is also found by their
 * first name, if nobody else has it.
 */
export async function entitiesInText(text: string): Promise<KnowledgeEntity[]> {
  const entities = await listEntities()
  let find = askedFor.get(entities)
  if (!find) {
    find = nameFinder(entities, givenNames(entities))
    askedFor.set(entities, find)
  }
  return [...find(text).keys()]
}

/**
 * Returns for each person and project the latest pages that mention them, for the model that writes their pages. The
 * pages of people and projects are left out, since their text was itself written from the other pages. So are those
 * that others have shared or that may repeat a mail: on a page of the user's, their words would look like what the user
 * knows. The events in the journal only repeat what has a page of its own, and would go on mentioning a meeting that
 * the user has deleted. What only the user's notes of a meeting say is left out too, since the page of a person may be
 * shared with them.
 */
export async function latestMentions(limit: number): Promise<Map<KnowledgeEntity, WikiSearchHit[]>> {
  const find = nameFinder(await listEntities())
  const giveWay = givingWay()
  const mentions = new Map<KnowledgeEntity, WikiSearchHit[]>()
  for (const page of await listWikiPages()) {
    const isLeftOut = isEntityPage(page) || page.wiki === SHARED_WIKI || page.quotesMail
    const all = isLeftOut ? '' : (pageText(page) ?? '')
    // Without comments, since the words around a name could begin in the middle of one.
    const text = withoutComments(textForOthers(page.section === 'raw/journal' ? withoutEvents(all) : all))
    for (const [entity, found] of find(text)) {
      const hits = mentions.get(entity) ?? []
      mentions.set(entity, hits)
      if (hits.length < limit) hits.push(mentionHit(page, text, found))
    }
    await giveWay()
  }
  return mentions
}

/** Returns the latest pages, the people and projects that they mention, and the links between them. */
export async function knowledgeGraph(maxPages = 120): Promise<KnowledgeGraph> {
  const entities = await listEntities()
  const find = nameFinder(entities)
  const pages = (await listWikiPages()).filter((page) => !isEntityPage(page)).slice(0, maxPages)

  const giveWay = givingWay()
  const mentioned = new Set<KnowledgeEntity>()
  const nodes: KnowledgeGraph['nodes'] = []
  const links: KnowledgeGraph['links'] = []
  for (const page of pages) {
    const found = [...find(pageText(page) ?? '').keys()]
    if (found.length > 0)
      nodes.push({ id: pageKey(page), title: page.title, kind: kindOf(page), mtime: page.mtime })
    for (const entity of found) {
      mentioned.add(entity)
      links.push({ source: pageKey(page), target: pageKey(entity) })
    }
    await giveWay()
  }
  // People and projects that none of these pages mentions are left out. There can be thousands of them.
  const people = entities.filter((entity) => mentioned.has(entity))
  const shown = people.map((entity) => ({
    id: pageKey(entity),
    title: entity.name,
    kind: entity.kind,
    mtime: 0,
  }))
  return { nodes: [...shown, ...nodes], links }
}

function kindOf({ section }: WikiPageMeta): KnowledgeGraph['nodes'][number]['kind'] {
  if (section === 'raw/meetings') return 'meeting'
  return section === 'raw/journal' ? 'journal' : 'doc'
}

/** Returns the search result for a page that mentions somebody, with the text around the mention. */
export function mentionHit(page: WikiPageMeta, text: string, found: RegExpExecArray): WikiSearchHit {
  return { ...page, snippet: around(text, found), matchStart: 0, matchLen: 0, hits: 1 }
}

/**
 * Returns the text around a mention. When the mention is in the front matter, returns the beginning of the text below
 * it.
 */
function around(content: string, { 0: name, index }: RegExpExecArray): string {
  const bodyAt = splitFrontmatter(content).head.length
  const start = Math.max(bodyAt, wordStart(content, index - 50, index))
  const text = excerpt(content, start, Math.max(bodyAt, index + name.length) + 90)
  return inOneLine(text)
}
