// The pages of people and projects. Every meeting leaves a line on them.

import { existsSync, readdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { KnowledgeEntity, PagePlace } from '../../shared/contract/knowledge.ts'
import { splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { COMMON_WIKI, SHARED_WIKI, samePage } from '../../shared/knowledge/page-place.ts'
import { changeProse } from '../../shared/knowledge/prose.ts'
import { mergeTexts } from '../../shared/words/merge-texts.ts'
import { namesOf } from '../../shared/words/names-in-text.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { readText, readToChange } from '../foundation/read-text.ts'
import { changePage } from './change-pages.ts'
import { listEntities } from './entities.ts'
import {
  displayName,
  type EntityTag,
  type FindEarlier,
  mergePages,
  newEntityPage,
  withAlias,
  withEntry,
  withName,
} from './entity-layout.ts'
import { deleteWikiPage, pageMoved, pagesChanged } from './pages.ts'
import { earlierSlug, resolveWikiPath, slugify } from './wikis.ts'

export function createEntityPage(tag: EntityTag, name: string, entries: string[]): void {
  writeFileAtomicSync(fileOf(usualPlace(tag, name)), newEntityPage(tag, name, entries))
  // Who looks for them after their first meeting finds it on their page and in the graph.
  pagesChanged.emit()
}

/** Adds a line to the log of a page; false when there is no such page. `known` are the pages that there are. */
export function addToLog(
  tag: EntityTag,
  name: string,
  entry: string,
  known: KnowledgeEntity[] = [],
  findEarlier?: FindEarlier,
): boolean {
  const place = placeOf(tag, name, known)
  if (!place) return false
  changePage({ ...place, change: (page) => withEntry(page, entry, findEarlier) })
  return true
}

/** Where it was made, or where the one page is that has this name since the user renamed or moved it. */
function placeOf(tag: EntityTag, name: string, known: KnowledgeEntity[]): PagePlace | null {
  const isThere = (place: PagePlace) => existsSync(fileOf(place))
  const usual = usualPlace(tag, name)
  if (isThere(usual)) return usual
  const isCalledSo = (other: string) => other.toLowerCase() === name.toLowerCase()
  const pages = known
    .filter(({ wiki, kind }) => wiki !== SHARED_WIKI && (kind === 'person') === (tag === 'person'))
    .filter((entity) => namesOf(entity).some(isCalledSo) && isThere(entity))
  return pages.length === 1 ? pages[0]! : null
}

function usualPlace(tag: EntityTag, name: string): PagePlace {
  const folder = tag === 'person' ? 'people' : 'projects'
  const placeAt = (slug: string) => ({ wiki: COMMON_WIKI, relPath: `wiki/${folder}/${slug}.md` })
  const [place, earlier] = [placeAt(slugify(name)), placeAt(earlierSlug(name))]
  if (samePage(place, earlier) || existsSync(fileOf(place))) return place
  // Others had the same name there, and may have got the page.
  return displayName(readText(fileOf(earlier))).toLowerCase() === name.toLowerCase() ? earlier : place
}

/**
 * Whether each of the names is that of somebody whom the user knows. Every meeting leaves a line on the pages of its
 * people, and a page with just one may be of a name that was misheard.
 */
export async function areTwoPeople(name: string, other: string): Promise<boolean> {
  const known = await listEntities().catch(() => [])
  const [one, two] = [name, other].map((person) => placeOf('person', person, known))
  if (!one || !two || samePage(one, two)) return false
  return [one, two].every((place) => readText(fileOf(place)).match(/^- \d{4}-\d{2}/gm)?.length !== 1)
}

/** The people with a page in whose names this one occurs. */
export function peopleNamedLike(name: string): string[] {
  const folder = dirname(fileOf(usualPlace('person', name)))
  const files = existsSync(folder) ? readdirSync(folder) : []
  const slugs = [slugify(name), earlierSlug(name)]
  return files
    .filter((file) => file.endsWith('.md') && slugs.some((slug) => file.includes(slug)))
    .map((file) => displayName(readText(join(folder, file))))
    .filter(Boolean)
}

/** What became of the page of a person who got another name. */
export interface RenamedPage {
  from: PagePlace
  /** The page under the earlier name, empty when there was none. */
  old: string
  to: PagePlace
  /** The page that had the new name already, empty when there was none. */
  other: string
  /** What was made of them. */
  page: string
}

/** Gives a person's page the right name, or joins it to the page which has that name already; null when there is none. */
export async function renamePersonPage(
  from: string,
  to: string,
  rename: (text: string) => string,
): Promise<RenamedPage | null> {
  const known = await listEntities().catch(() => [])
  const old = usualPlace('person', from)
  const place = placeOf('person', to, known) ?? usualPlace('person', to)
  const oldPage = readPage(old)
  const other = samePage(old, place) ? '' : readPage(place)
  if (!oldPage && !other) return null

  const joined = other && oldPage ? mergePages(other, oldPage) : other || withName(oldPage, to)
  // A name can stand in the title of another page too, and links to that must still lead there.
  const { head, body } = splitFrontmatter(joined)
  const page = withAlias(head + changeProse(body, rename), from)
  writeFileAtomicSync(fileOf(place), page)
  const renamed = { from: old, old: oldPage, to: place, other, page }
  // Only now: a failed write must not cost the page.
  if (!oldPage || samePage(old, place)) return renamed
  if (!other) pageMoved.emit(old, place)
  await deleteWikiPage(old.wiki, old.relPath)
  return renamed
}

/** Takes a name back that proved to be wrong. What was written on the page since stays on it. */
export async function restorePersonPage({ from, old, to, other, page }: RenamedPage): Promise<void> {
  const present = readPage(to)
  const isMoved = !samePage(from, to)
  // The user has done something else with them since.
  if (!present || (isMoved && old && existsSync(fileOf(from)))) return
  const isOnlyOne = isMoved && !other
  writeFileAtomicSync(fileOf(isOnlyOne ? from : to), mergeTexts(page, other || old, present))
  if (isOnlyOne) {
    pageMoved.emit(to, from)
    await deleteWikiPage(to.wiki, to.relPath)
    return
  }
  if (isMoved && old) writeFileAtomicSync(fileOf(from), old)
  pagesChanged.emit()
}

function fileOf({ wiki, relPath }: PagePlace): string {
  return resolveWikiPath(wiki, relPath)
}

/** Empty when there is none; one that can't be read throws, since it must not be replaced. */
function readPage(place: PagePlace): string {
  return existsSync(fileOf(place)) ? readToChange(fileOf(place)) : ''
}
