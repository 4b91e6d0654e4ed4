// Lists the pages of all wikis. The folders are read again each time, since other programs write pages too.

import { closeSync, openSync, readSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { PagePlace, WikiPageMeta } from '../../shared/contract/wiki.ts'
import { CAPTURE_VIAS } from '../../shared/knowledge/capture-vias.ts'
import { readFront, splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { shownTitle } from '../../shared/knowledge/page-title.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { givingWay } from '../foundation/give-way.ts'
import { createHook } from '../foundation/hook.ts'
import { isWithin } from '../foundation/is-within.ts'
import { entriesOf, foldersIn } from '../foundation/read-folder.ts'
import { readText } from '../foundation/read-text.ts'
import { type ReadPage, readStoredList, storeList, storeListNow } from './stored-list.ts'

/**
 * Tells that a page lies elsewhere, so that everything stored about it can be assigned to the new place. With another name, a
 * person's page has another text, too.
 */
export const pageMoved = createHook<[from: PagePlace, to: PagePlace, hasOtherText?: boolean]>()

/** Pages that the local service writes for its own use. They are left out. */
const INTERNAL = ['wiki/index.md', 'wiki/log.md']

interface KnownPage extends ReadPage {
  /** The number of the last listing that had this page. */
  seenIn: number
}

/**
 * What is known of each page, by the path of its file. A search lists all pages at each key press, and few of them
 * change.
 */
const known = new Map<string, KnownPage>()
let listings = 0

/** How many pages were read, changed or deleted since the list was stored. */
let unstored = 0
/** While Ombrel runs, the list is stored again after so many changes. After a crash, the next start reads the others again. */
const MOST_UNSTORED = 100
/** With fewer pages, reading them after a crash is fast enough. */
const MANY_PAGES = 1000

/** The result of the last listing, until Ombrel changes a page. */
let lastListing: { folder: string; pages: WikiPageMeta[]; listedAt: number } | null = null
/** How often Ombrel has changed a page. */
let changes = 0

/**
 * Returns every page of every wiki, the latest first. A page that has not changed is the same object as in the last
 * call.
 */
export async function listWikiPages(): Promise<WikiPageMeta[]> {
  const listing = ++listings
  const changesBefore = changes
  if (known.size === 0) for (const page of readStoredList()) remember({ ...page, seenIn: 0 })
  const pages: WikiPageMeta[] = []
  const giveWay = givingWay()
  for (const wiki of foldersIn(dataPath('wiki'))) {
    const folder = dataPath('wiki', wiki)
    const sections = ['wiki', ...foldersIn(join(folder, 'raw')).map((type) => `raw/${type}`)]
    for (const section of sections) {
      for (const relPath of pagesIn(folder, section)) {
        const page = pageAt(`${folder}/${relPath}`, { wiki, section, relPath })
        if (page) {
          // A later listing may have been here already.
          page.seenIn = Math.max(page.seenIn, listing)
          pages.push(page.meta)
        }
        await giveWay()
      }
    }
  }
  if (known.size > pages.length) {
    const gone = [...known].filter(([, { seenIn }]) => seenIn < listing)
    for (const [path] of gone) known.delete(path)
    findMoved(gone.map(([, page]) => page))
  }
  for (const page of pages) {
    const { movedFrom } = page
    // A new page lies there by now. If it is deleted, text that was being written in it doesn't belong to this one.
    if (movedFrom && known.has(`${dataPath('wiki', movedFrom.wiki)}/${movedFrom.relPath}`))
      delete page.movedFrom
  }
  pages.sort((one, other) => other.mtime - one.mtime)
  // A page that has changed during the listing may be there as it was before.
  if (changes === changesBefore) lastListing = { folder: dataPath('wiki'), pages, listedAt: Date.now() }
  if (unstored > MOST_UNSTORED && pages.length > MANY_PAGES) {
    void storeList([...known.values()])
    unstored = 0
  }
  return pages
}

/**
 * Returns the result of the last listing without looking at the files, which takes long for thousands of pages. It can lack
 * what other programs have changed since. Null when Ombrel itself has changed a page since.
 */
export function lastListedPages(): WikiPageMeta[] | null {
  return lastListing?.folder === dataPath('wiki') ? lastListing.pages : null
}

/** Stores the list when Ombrel quits, so that the next start recognises the pages that are renamed or moved until then. */
export function keepListForNextStart(): void {
  if (unstored > 0) storeListNow([...known.values()])
}

/**
 * Finds the pages that another program has renamed or moved. Their files are the same ones under other names. A new file can
 * get the inode of a deleted one, but not its date and size too.
 */
function findMoved(gone: KnownPage[]): void {
  const fileKey = ({ inode, size, meta }: KnownPage) => `${inode} ${size} ${meta.mtime}`
  const places = new Map(gone.map((page) => [fileKey(page), page.meta]))
  // Another listing may have been the first to read a page in its new place, so all are compared.
  for (const page of known.values()) {
    const before = places.get(fileKey(page))
    if (!before) continue
    const { wiki, relPath } = before
    page.meta.movedFrom = { wiki, relPath }
    pageMoved.emit({ wiki, relPath }, { wiki: page.meta.wiki, relPath: page.meta.relPath })
  }
}

const JUST_NOW_MS = 1000

/** Works like `listWikiPages`, but can lack what other programs have changed within the last second. */
export async function justListedPages(): Promise<WikiPageMeta[]> {
  const isNew = lastListing && isWithin(JUST_NOW_MS, lastListing.listedAt)
  return (isNew && lastListedPages()) || listWikiPages()
}

/** The file of a listed page. Its version differs after every change. */
interface PageFile {
  path: string
  size: number
  version: string
}

const files = new WeakMap<WikiPageMeta, PageFile>()

/** Returns the file of a page as it was when the page was listed. */
export function fileOf(page: WikiPageMeta): PageFile {
  return files.get(page)!
}

/** Makes the next call read this page again. Must be called by code that changes or deletes a page. */
export function invalidateWikiPage(wiki: string, relPath: string): void {
  known.delete(`${dataPath('wiki', wiki)}/${relPath}`)
  lastListing = null
  changes++
  unstored++
}

/** Returns null when the file is missing or can't be accessed. */
function pageAt(path: string, place: Pick<WikiPageMeta, 'wiki' | 'section' | 'relPath'>): KnownPage | null {
  const file = statusOf(path)
  if (!file) return null
  const before = known.get(path)
  if (before?.changed === file.ctimeMs && before.size === file.size && before.inode === file.ino)
    return before
  const meta: WikiPageMeta = { ...place, mtime: Math.round(file.mtimeMs), ...readHead(path) }
  if (before?.meta.movedFrom) meta.movedFrom = before.meta.movedFrom
  unstored++
  return remember({ changed: file.ctimeMs, size: file.size, inode: file.ino, seenIn: 0, meta })
}

function remember(page: KnownPage): KnownPage {
  const { changed, size, inode, meta } = page
  const path = `${dataPath('wiki', meta.wiki)}/${meta.relPath}`
  known.set(path, page)
  files.set(meta, { path, size, version: `${changed} ${size} ${inode}` })
  return page
}

function statusOf(path: string) {
  try {
    return statSync(path)
  } catch {
    return null
  }
}

/** Returns the paths of the pages in a folder of a wiki and in all folders below it. */
function* pagesIn(wikiFolder: string, folder: string): Generator<string> {
  for (const entry of entriesOf(join(wikiFolder, folder))) {
    const relPath = `${folder}/${entry.name}`
    if (entry.name.startsWith('.')) continue
    // Beside documents, this folder has the files that belong to them. Some of these are Markdown too, but no pages.
    if (entry.name === 'assets' && folder.startsWith('raw/')) continue
    if (entry.isDirectory()) yield* pagesIn(wikiFolder, relPath)
    else if (entry.isFile() && /\.md$/i.test(entry.name) && !INTERNAL.includes(relPath)) yield relPath
  }
}

type Head = Pick<WikiPageMeta, 'title' | 'heldAt' | 'source' | 'via' | 'tags' | 'quotesMail' | 'quotesOthers'>

/** Reads the title and some properties from the beginning of a page. */
function readHead(path: string): Head {
  const { front, body } = partsOf(path)
  const { field, items } = readFront(front)
  const head: Head = { title: shownTitle(path, field('title'), body) }
  const heldAt = Date.parse(field('started_at'))
  if (!Number.isNaN(heldAt)) head.heldAt = heldAt
  const source = field('source')
  if (source) head.source = source
  const via = CAPTURE_VIAS.find((known) => known === field('via'))
  if (via) head.via = via
  const tags = items('tags')
  if (tags.length > 0) head.tags = tags
  if (field('quotesMail') === 'true') head.quotesMail = true
  if (field('quotesOthers') === 'true') head.quotesOthers = true
  // The values are copied, since a part of a long text keeps the whole text in memory, and this would happen for every
  // page.
  return structuredClone(head)
}

/**
 * Splits the beginning of a page into front matter and text. When the front matter is longer than this beginning, it is
 * read completely, and the text below it is left out.
 */
function partsOf(path: string): { front: string; body: string } {
  const beginning = beginningOf(path)
  const parts = splitFrontmatter(beginning)
  const isCut = parts.front === '' && /^\ufeff?---\s/.test(beginning) && !parts.head.includes('---')
  const front = isCut ? splitFrontmatter(readText(path)).front : ''
  return front ? { front, body: '' } : parts
}

/** How much of each page is read for the list. */
export const HEAD_BYTES = 8192
const buffer = Buffer.allocUnsafe(HEAD_BYTES)

/** Returns an empty text when the file can't be read. */
function beginningOf(path: string): string {
  try {
    const file = openSync(path, 'r')
    try {
      return buffer.toString('utf8', 0, readSync(file, buffer, 0, HEAD_BYTES, 0))
    } finally {
      closeSync(file)
    }
  } catch {
    return ''
  }
}
