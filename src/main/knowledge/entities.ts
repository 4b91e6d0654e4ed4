// The people and projects that have a page of their own.

import type { KnowledgeEntity, PagePlace, WikiPageMeta } from '../../shared/contract/knowledge.ts'
import { aliasesIn, fieldIn, splitFrontmatter, tagsIn } from '../../shared/knowledge/front-matter.ts'
import { nameCase } from '../../shared/words/name-case.ts'
import { givingWay } from '../foundation/give-way.ts'
import { readText } from '../foundation/read-text.ts'
import { displayName } from './entity-layout.ts'
import { listWikiPages } from './page-list.ts'
import { earlierSlug, resolveWikiPath, slugify } from './wikis.ts'

const REGISTRY_TTL_MS = 60_000

let registry = { entities: Promise.resolve<KnowledgeEntity[]>([]), readAt: Number.NEGATIVE_INFINITY }

/** All of them, the page that changed last first. The list is the same for a minute: searches ask while somebody types. */
export function listEntities(): Promise<KnowledgeEntity[]> {
  if (Date.now() - registry.readAt >= REGISTRY_TTL_MS) {
    const entities = readEntities()
    registry = { entities, readAt: Date.now() }
    entities.catch(forgetEntities)
  }
  return registry.entities
}

/** The user has renamed or moved a page and looks for the change at once. */
export function forgetEntities(): void {
  registry.readAt = Number.NEGATIVE_INFINITY
}

const ENTITY_PAGE = /^wiki\/(people|projects|entities)\/([^/]+)\.md$/i

export function isEntityPage({ relPath }: PagePlace): boolean {
  return ENTITY_PAGE.test(relPath)
}

/** The list of pages has the same object for a page until it changes. */
const read = new WeakMap<WikiPageMeta, KnowledgeEntity>()

async function readEntities(): Promise<KnowledgeEntity[]> {
  const entities: KnowledgeEntity[] = []
  const giveWay = givingWay()
  for (const page of (await listWikiPages()).filter(isEntityPage)) {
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
  // The file keeps its name when the user renames the page, and older texts still say that one.
  const isFiledSo =
    [slugify(shown), earlierSlug(shown)].includes(file!) ||
    (folder === 'entities' && fieldIn(front, 'title') !== '')
  const filedAs = isFiledSo ? '' : nameCase(file!.replaceAll('-', ' '))
  const names = [shown, filedAs, ...aliasesIn(front)].filter((name) => name.length >= 2)
  // Without regard to case, each counts once.
  const spellings = Map.groupBy(names, (name) => name.toLowerCase())
  const [name = '', ...aliases] = [...spellings.values()].map(([first]) => first!)
  return { wiki, relPath, name, aliases, kind: isPerson ? 'person' : 'project' }
}
