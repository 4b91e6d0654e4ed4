// Lists the entities: the people and projects that have a page of their own.

import type { KnowledgeEntity, PagePlace, WikiPageMeta } from '../../../shared/contract/wiki.ts'
import { aliasesIn, fieldIn, splitFrontmatter, tagsIn } from '../../../shared/knowledge/front-matter.ts'
import { nameCase } from '../../../shared/words/name-case.ts'
import { givingWay } from '../../foundation/give-way.ts'
import { readText } from '../../foundation/read-text.ts'
import { justListedPages } from '../page-list.ts'
import { earlierSlug, resolveWikiPath, slugify } from '../wikis.ts'
import { displayName } from './entity-layout.ts'

const REGISTRY_TTL_MS = 60_000

let registry = { entities: Promise.resolve<KnowledgeEntity[]>([]), readAt: Number.NEGATIVE_INFINITY }

/**
 * Returns all people and projects, the page that changed last first. The list is kept for a minute, since a search
 * needs it at every key press.
 */
export function listEntities(): Promise<KnowledgeEntity[]> {
  if (Date.now() - registry.readAt >= REGISTRY_TTL_MS) {
    const entities = readEntities()
    registry = { entities, readAt: Date.now() }
    entities.catch(invalidateEntities)
  }
  return registry.entities
}

/** Makes the next call read the pages again. For changes that the user wants to see at once, such as a renamed page. */
export function invalidateEntities(): void {
  registry.readAt = Number.NEGATIVE_INFINITY
}

const ENTITY_PAGE = /^wiki\/(people|projects|entities)\/([^/]+)\.md$/i

export function isEntityPage({ relPath }: PagePlace): boolean {
  return ENTITY_PAGE.test(relPath)
}

/** What was read from each page. The list of the pages has a new object for a page when the page has changed. */
const read = new WeakMap<WikiPageMeta, KnowledgeEntity>()

async function readEntities(): Promise<KnowledgeEntity[]> {
  const entities: KnowledgeEntity[] = []
  const giveWay = givingWay()
  for (const page of (await justListedPages()).filter(isEntityPage)) {
    const entity = read.get(page) ?? entityOf(page)
    read.set(page, entity)
    if (entity.name) entities.push(entity)
    await giveWay()
  }
  return entities
}

function entityOf({ wiki, relPath }: WikiPageMeta): KnowledgeEntity {
  const page = readText(resolveWikiPath(wiki, relPath)).normalize('NFC')
  const { front } = splitFrontmatter(page)
  const [, folder, file] = ENTITY_PAGE.exec(relPath.normalize('NFC'))!
  const isPerson = folder === 'people' || (folder === 'entities' && tagsIn(front).includes('person'))
  const shown = displayName(page)
  // When the user renames a page, its file keeps the old name. Older texts still use that name, so it counts as an
  // alias.
  const isFileNamedSo =
    [slugify(shown), earlierSlug(shown)].includes(file!) ||
    (folder === 'entities' && fieldIn(front, 'title') !== '')
  const oldName = isFileNamedSo ? '' : nameCase(file!.replaceAll('-', ' '))
  const names = [shown, oldName, ...aliasesIn(front)].filter((name) => name.length >= 2)
  // Names that differ only in upper and lower case count as one.
  const spellings = Map.groupBy(names, (name) => name.toLowerCase())
  const [name = '', ...aliases] = [...spellings.values()].map(([first]) => first!)
  return { wiki, relPath, name, aliases, kind: isPerson ? 'person' : 'project' }
}
