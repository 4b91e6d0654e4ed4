// The people and projects that have a page of their own.

import type { KnowledgeEntity, PagePlace, WikiPageMeta } from '../../shared/contract/knowledge.ts'
import { aliasesIn, splitFrontmatter } from '../../shared/front-matter.ts'
import { givingWay } from '../foundation/give-way.ts'
import { readText } from '../foundation/read-text.ts'
import { displayName, titleIn } from './entity-layout.ts'
import { listWikiPages } from './page-list.ts'
import { resolveWikiPath, slugify } from './wikis.ts'

const REGISTRY_TTL_MS = 60_000

let registry = { entities: Promise.resolve<KnowledgeEntity[]>([]), readAt: Number.NEGATIVE_INFINITY }

/** All of them, the page that changed last first. The list is the same for a minute: searches ask while somebody types. */
export function listEntities(): Promise<KnowledgeEntity[]> {
  if (Date.now() - registry.readAt >= REGISTRY_TTL_MS) {
    const entities = readEntities()
    registry = { entities, readAt: Date.now() }
    entities.catch(() => (registry.readAt = Number.NEGATIVE_INFINITY))
  }
  return registry.entities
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
    if (entity.name.length >= 2) entities.push(entity)
    await giveWay()
  }
  return entities
}

function entityOf({ wiki, relPath }: WikiPageMeta): KnowledgeEntity {
  const page = readText(resolveWikiPath(wiki, relPath))
  const { front } = splitFrontmatter(page)
  const [, folder, file] = ENTITY_PAGE.exec(relPath)!
  const isPerson = folder === 'people' || (folder === 'entities' && /^tags:.*\bperson\b/m.test(front))
  // A file's name tells neither GTM from Gtm nor O'Neil from O Neil.
  const shown = displayName(page)
  const filedAs = slugify(shown) === file ? shown : file!.replaceAll('-', ' ')
  const name = (folder === 'entities' && titleIn(front)) || filedAs
  const aliases = aliasesIn(front).filter((alias) => alias.length >= 2)
  const isKnown = [name, ...aliases].some((known) => known.toLowerCase() === shown.toLowerCase())
  if (shown.length >= 2 && !isKnown) aliases.push(shown)
  return { wiki, relPath, name, aliases, kind: isPerson ? 'person' : 'project' }
}
