// Creates, finds, renames and merges the pages of people and projects. Every meeting adds a line to the pages of those
// who took part.

import { existsSync, readdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { KnowledgeEntity, PagePlace } from '../../../shared/contract/wiki.ts'
import { splitFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { COMMON_WIKI, SHARED_WIKI, samePage } from '../../../shared/knowledge/page-place.ts'
import { changeProse } from '../../../shared/knowledge/prose.ts'
import { mergeTexts } from '../../../shared/words/merge-texts.ts'
import { namesOf } from '../../../shared/words/names-in-text.ts'
import { writeFileAtomicSync } from '../../foundation/atomic-write.ts'
import { readText, readToChange } from '../../foundation/read-text.ts'
import { changePage } from '../change-pages.ts'
import { pageMoved } from '../page-list.ts'
import { deleteWikiPage, pagesChanged } from '../pages.ts'
import { earlierSlug, resolveWikiPath, slugify } from '../wikis.ts'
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
import { forgetWrittenPage } from './written-parts.ts'

export function createEntityPage(tag: EntityTag, name: string, entries: string[]): void {
  writeFileAtomicSync(fileOf(usualPlace(tag, name)), newEntityPage(tag, name, entries))
  pagesChanged.emit()
}

/** Deletes a page that only has what each new one has, apart from its lines. Returns whether it was one. */
export async function deleteEmptyPage(place: PagePlace): Promise<boolean> {
  const page = readText(fileOf(place))
  const text = page.replace(/^## Log$/m, '').trimEnd()
  const name = displayName(page)
  const isNew = (['person', 'project'] as const).some((tag) => {
    const made = newEntityPage(tag, name, []).trimEnd()
    // Once a model has written a section of the page, the introduction is gone.
    return [made, made.slice(0, made.lastIndexOf('\n\n'))].includes(text)
  })
  if (!isNew) return false
  await deleteWikiPage(place.wiki, place.relPath)
  forgetWrittenPage(place)
  return true
}

/**
 * Adds a line to the log of a page. Returns false when there is no page with that name. `known` are all people and
 * projects, for pages that were renamed or moved.
 */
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

/**
 * Returns where the page with a name is, or null. This is usually where it was created. After the user has renamed or
 * moved pages, it is the page with that name, if there is exactly one.
 */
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
  // Earlier versions gave different names the same file name, so the page may belong to somebody else.
  return displayName(readText(fileOf(earlier))).toLowerCase() === name.toLowerCase() ? earlier : place
}

/**
 * Whether two names surely belong to two people. Both must have a page of their own, and not one with a single meeting
 * on it, since such a page may come from a name that was misheard.
 */
export async function areTwoPeople(name: string, other: string): Promise<boolean> {
  const known = await listEntities().catch(() => [])
  const [one, two] = [name, other].map((person) => placeOf('person', person, known))
  if (!one || !two || samePage(one, two)) return false
  return [one, two].every((place) => readText(fileOf(place)).match(/^- \d{4}-\d{2}/gm)?.length !== 1)
}

/** Returns the names of people with a page whose file name contains this name. */
export function peopleNamedLike(name: string): string[] {
  const folder = dirname(fileOf(usualPlace('person', name)))
  const files = existsSync(folder) ? readdirSync(folder) : []
  const slugs = [slugify(name), earlierSlug(name)]
  return files
    .filter((file) => file.endsWith('.md') && slugs.some((slug) => file.includes(slug)))
    .map((file) => displayName(readText(join(folder, file))))
    .filter(Boolean)
}

/** What was done when a person got another name, so that it can be undone. */
export interface RenamedPage {
  from: PagePlace
  /** The text of the page with the old name, empty when there was none. */
  old: string
  to: PagePlace
  /** The text of the page that already had the new name, empty when there was none. */
  other: string
  /** The text of the page that was written. */
  page: string
}

/**
 * Gives the page of a person another name. If there is already a page with that name, the two are merged. Returns null
 * when neither name has a page. `rename` replaces the name in the text of the page.
 */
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
  // `changeProse` leaves links alone: the name may be part of another page's title, and its links must stay right.
  const { head, body } = splitFrontmatter(joined)
  const page = withAlias(head + changeProse(body, rename), from)
  writeFileAtomicSync(fileOf(place), page)
  const renamed = { from: old, old: oldPage, to: place, other, page }
  // The old page is deleted only after the new one was written, so that a failure loses nothing.
  if (!oldPage || samePage(old, place)) return renamed
  if (!other) pageMoved.emit(old, place, true)
  await deleteWikiPage(old.wiki, old.relPath)
  return renamed
}

/** Undoes the renaming of a person's page. Text that was added to the page since then stays. */
export async function restorePersonPage({ from, old, to, other, page }: RenamedPage): Promise<void> {
  const present = readPage(to)
  const isMoved = !samePage(from, to)
  // One of the pages was deleted or created again in the meantime, so nothing can be undone.
  if (!present || (isMoved && old && existsSync(fileOf(from)))) return
  const isOnlyOne = isMoved && !other
  writeFileAtomicSync(fileOf(isOnlyOne ? from : to), mergeTexts(page, other || old, present))
  if (isOnlyOne) {
    pageMoved.emit(to, from, true)
    await deleteWikiPage(to.wiki, to.relPath)
    return
  }
  if (isMoved && old) writeFileAtomicSync(fileOf(from), old)
  pagesChanged.emit()
}

function fileOf({ wiki, relPath }: PagePlace): string {
  return resolveWikiPath(wiki, relPath)
}

/**
 * Returns an empty text when there is no page. Throws when the page can't be read, since it would then be overwritten.
 */
function readPage(place: PagePlace): string {
  return existsSync(fileOf(place)) ? readToChange(fileOf(place)) : ''
}
