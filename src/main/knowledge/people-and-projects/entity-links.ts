// Finds out which pages mention which people and projects.

import type { KnowledgeEntity, KnowledgeGraph, WikiPageMeta } from '../../../shared/contract/wiki.ts'
import { stripFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { isFromOthers, pageKey } from '../../../shared/knowledge/page-place.ts'
import { withoutComments, withoutTranscript } from '../../../shared/knowledge/shown-text.ts'
import { textForOthers } from '../../../shared/meetings/own-notes.ts'
import { excerpt, inOneLine } from '../../../shared/text.ts'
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

/** What a page says about a person or project. */
export interface Mention {
  page: WikiPageMeta
  text: string
}

/**
 * Returns for each person and project what the latest pages that mention them say, for the model that writes their pages. The
 * pages of people and projects are left out, since their text was itself written from the other pages. So are those
 * that others have shared or may have worded: on a page of the user's, their words would look like what the user
 * knows. The events in the journal only repeat what has a page of its own, and would go on mentioning a meeting that
 * the user has deleted. What only the user's notes of a meeting say is left out too, since the page of a person may be
 * shared with them. Of a meeting, the summary tells enough: in the transcript, people speak in half sentences.
 */
export async function latestMentions(limit: number): Promise<Map<KnowledgeEntity, Mention[]>> {
  const entities = await listEntities()
  const find = nameFinder(entities)
  const findAgain = nameFinder(entities, givenNames(entities))
  const giveWay = givingWay()
  const mentions = new Map<KnowledgeEntity, Mention[]>()
  for (const page of await listWikiPages()) {
    const isLeftOut = isEntityPage(page) || isFromOthers(page)
    const all = isLeftOut ? '' : (pageText(page) ?? '')
    const told = page.section === 'raw/journal' ? withoutEvents(all) : withoutTranscript(all)
    const text = withoutComments(textForOthers(told))
    const known = [...find(text).keys()].filter((entity) => (mentions.get(entity)?.length ?? 0) < limit)
    const paragraphs = known.length > 0 ? paragraphsOf(stripFrontmatter(text)) : []
    // Whoever has their full name on a page may be called by their first name in the rest of it.
    const named = paragraphs.map(findAgain)
    for (const entity of known) {
      const about = paragraphs.filter((_, at) => named[at]!.has(entity))
      // The properties of a page may name somebody, too.
      const mention = { page, text: asFarAsFits(about.length > 0 ? about : paragraphs) }
      mentions.set(entity, [...(mentions.get(entity) ?? []), mention])
    }
    await giveWay()
  }
  return mentions
}

/** How much a model reads of each page. */
const MOST_CHARS = 1000

/** The paragraphs of a text, each with its heading. Long ones are divided into sentences. */
function paragraphsOf(text: string): string[] {
  const paragraphs = text.replace(/^(#.*)\s+/gm, '$1\n').split(/\n\s*\n/)
  return paragraphs
    .flatMap((paragraph) =>
      paragraph.length > MOST_CHARS ? paragraph.split(/\n|(?<=[.!?]\s|[。！？])/) : paragraph,
    )
    .map(inOneLine)
    .filter(Boolean)
}

function asFarAsFits(paragraphs: string[]): string {
  let room = MOST_CHARS
  const fitting = paragraphs.filter((paragraph) => {
    room -= paragraph.length + 1
    return room >= 0
  })
  return fitting.length > 0 ? fitting.join(' ') : excerpt(paragraphs[0] ?? '', 0, MOST_CHARS)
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
  // There can be thousands of people and projects that none of these pages mentions. The latest of them fill what room is left.
  const others = entities.filter((entity) => !mentioned.has(entity))
  const people = [...mentioned, ...others.slice(0, Math.max(0, maxPages - mentioned.size))]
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
