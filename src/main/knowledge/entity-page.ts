// The pages of people and projects. Every meeting leaves a line on them.

import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { KnowledgeEntity, PagePlace } from '../../shared/contract/knowledge.ts'
import { splitFrontmatter } from '../../shared/front-matter.ts'
import { namesOf } from '../../shared/names-in-text.ts'
import { changeProse } from '../../shared/prose.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { readText } from '../foundation/read-text.ts'
import { changePage } from './change-pages.ts'
import {
  displayName,
  type EntityTag,
  mergePages,
  newEntityPage,
  withAlias,
  withEntry,
  withName,
} from './entity-layout.ts'
import { deleteWikiPage } from './pages.ts'
import { resolveWikiPath, SHARED_WIKI, slugify } from './wikis.ts'

const WIKI = 'default'

export function createEntityPage(tag: EntityTag, name: string, entries: string[]): void {
  writeFileAtomicSync(resolveWikiPath(WIKI, pathFor(tag, name)), newEntityPage(tag, name, entries))
}

/** Adds a line to the log of a page; false when there is no such page. `known` are the pages that there are. */
export function addToLog(
  tag: EntityTag,
  name: string,
  entry: string,
  known: KnowledgeEntity[] = [],
): boolean {
  const place = placeOf(tag, name, known)
  if (!place) return false
  changePage({ ...place, change: (page) => withEntry(page, entry) })
  return true
}

/** Where it was made, or where the one page is that has this name since the user renamed or moved it. */
function placeOf(tag: EntityTag, name: string, known: KnowledgeEntity[]): PagePlace | null {
  const isThere = ({ wiki, relPath }: PagePlace) => existsSync(resolveWikiPath(wiki, relPath))
  const usual = { wiki: WIKI, relPath: pathFor(tag, name) }
  if (isThere(usual)) return usual
  const isCalledSo = (other: string) => other.toLowerCase() === name.toLowerCase()
  const pages = known
    .filter(({ wiki, kind }) => wiki !== SHARED_WIKI && (kind === 'person') === (tag === 'person'))
    .filter((entity) => namesOf(entity).some(isCalledSo) && isThere(entity))
  return pages.length === 1 ? pages[0]! : null
}

/** Every meeting leaves a line on the pages of its people. A page with just one may be of a name that was misheard. */
export function isKnownPerson(name: string): boolean {
  const page = readText(resolveWikiPath(WIKI, pathFor('person', name)))
  return page !== '' && page.match(/^- \d{4}-\d{2}/gm)?.length !== 1
}

/** The people with a page in whose names this one occurs. */
export function peopleNamedLike(name: string): string[] {
  const folder = dirname(resolveWikiPath(WIKI, pathFor('person', name)))
  const files = existsSync(folder) ? readdirSync(folder) : []
  return files
    .filter((file) => file.endsWith('.md') && file.includes(slugify(name)))
    .map((file) => displayName(readText(join(folder, file))))
    .filter(Boolean)
}

/** Gives a person's page the right name, or joins it to the page which has that name already. */
export async function renamePersonPage(
  from: string,
  to: string,
  rename: (text: string) => string,
): Promise<void> {
  const [oldPath, newPath] = [pathFor('person', from), pathFor('person', to)]
  const oldPage = readPage(oldPath)
  const other = oldPath === newPath ? '' : readPage(newPath)
  if (!oldPage && !other) return

  const page = other && oldPage ? mergePages(other, oldPage) : other || withName(oldPage, to)
  // A name can stand in the title of another page too, and links to that must still lead there.
  const { head, body } = splitFrontmatter(page)
  writeFileAtomicSync(resolveWikiPath(WIKI, newPath), withAlias(head + changeProse(body, rename), from))
  // Only now: a failed write must not cost the page.
  if (oldPage && oldPath !== newPath) await deleteWikiPage(WIKI, oldPath)
}

function pathFor(tag: EntityTag, name: string): string {
  return `wiki/${tag === 'person' ? 'people' : 'projects'}/${slugify(name)}.md`
}

/** Empty when there is none; one that can't be read throws, since it must not be replaced. */
function readPage(relPath: string): string {
  const path = resolveWikiPath(WIKI, relPath)
  return existsSync(path) ? readFileSync(path, 'utf8') : ''
}
