// Which pages there are. Every listing reads the folders anew, since other programs write pages too.

import { closeSync, openSync, readSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { WikiPageMeta } from '../../shared/contract/knowledge.ts'
import { CAPTURE_VIAS } from '../../shared/knowledge/capture-vias.ts'
import { readFront, splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { mainHeading } from '../../shared/knowledge/prose.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { givingWay } from '../foundation/give-way.ts'
import { entriesOf, foldersIn } from '../foundation/read-folder.ts'
import { readText } from '../foundation/read-text.ts'

/** Written by the local service for itself. */
const INTERNAL = ['wiki/index.md', 'wiki/log.md']

interface KnownPage {
  /**
   * Any change of the file moves this time, also one that keeps the time shown to the user. The other two tell states apart
   * that were written in the same tick of the system's clock.
   */
  changed: number
  size: number
  inode: number
  seenIn: number
  meta: WikiPageMeta
}

/** By the path of the file. A search lists all pages at each key press, and few of them have changed since the last. */
const known = new Map<string, KnownPage>()
let listings = 0

/** Every page of every wiki, the latest change first. A page that has not changed is the same object as before. */
export async function listWikiPages(): Promise<WikiPageMeta[]> {
  const listing = ++listings
  const pages: WikiPageMeta[] = []
  const giveWay = givingWay()
  for (const wiki of foldersIn(dataPath('wiki'))) {
    const folder = dataPath('wiki', wiki)
    const sections = ['wiki', ...foldersIn(join(folder, 'raw')).map((type) => `raw/${type}`)]
    for (const section of sections) {
      for (const relPath of pagesIn(folder, section)) {
        const page = pageAt(`${folder}/${relPath}`, { wiki, section, relPath })
        if (page) {
          page.seenIn = listing
          pages.push(page.meta)
        }
        await giveWay()
      }
    }
  }
  if (known.size > pages.length) {
    for (const [path, { seenIn }] of known) if (seenIn < listing) known.delete(path)
  }
  return pages.sort((one, other) => other.mtime - one.mtime)
}

/** For who changes or deletes a page: its beginning and its text are read anew. */
export function invalidateWikiPage(wiki: string, relPath: string): void {
  known.delete(`${dataPath('wiki', wiki)}/${relPath}`)
}

/** Null when the file is gone or can't be looked at. */
function pageAt(path: string, place: Pick<WikiPageMeta, 'wiki' | 'section' | 'relPath'>): KnownPage | null {
  const file = statusOf(path)
  if (!file) return null
  const before = known.get(path)
  if (before?.changed === file.ctimeMs && before.size === file.size && before.inode === file.ino)
    return before
  const meta = { ...place, mtime: Math.round(file.mtimeMs), ...readHead(path) }
  const page = { changed: file.ctimeMs, size: file.size, inode: file.ino, seenIn: 0, meta }
  known.set(path, page)
  return page
}

function statusOf(path: string) {
  try {
    return statSync(path)
  } catch {
    return null
  }
}

/** The paths of the pages in a folder of a wiki and in all folders below it. */
function* pagesIn(wikiFolder: string, folder: string): Generator<string> {
  for (const entry of entriesOf(join(wikiFolder, folder))) {
    const relPath = `${folder}/${entry.name}`
    // The files that belong to pages lie in "assets", and the original of a document can be Markdown too.
    if (entry.name.startsWith('.') || entry.name === 'assets') continue
    if (entry.isDirectory()) yield* pagesIn(wikiFolder, relPath)
    else if (entry.isFile() && /\.md$/i.test(entry.name) && !INTERNAL.includes(relPath)) yield relPath
  }
}

type Head = Pick<WikiPageMeta, 'title' | 'heldAt' | 'source' | 'via' | 'tags'>

/** What the beginning of a page tells about it. */
function readHead(path: string): Head {
  const { front, body } = partsOf(path)
  const { field, items } = readFront(front)
  // A page that was just made has a title, and nothing written under it yet.
  const title = mainHeading(body)?.text ?? field('title')
  const head: Head = { title: (title || path.replace(/^.*\/|\.md$/gi, '')).normalize('NFC') }
  const heldAt = Date.parse(field('started_at'))
  if (!Number.isNaN(heldAt)) head.heldAt = heldAt
  const source = field('source')
  if (source) head.source = source
  const via = CAPTURE_VIAS.find((known) => known === field('via'))
  if (via) head.via = via
  const tags = items('tags')
  if (tags.length > 0) head.tags = tags
  // Texts that were cut out of the beginning would keep all of it in memory, for every page.
  return structuredClone(head)
}

/** Other programs may keep whole summaries among the properties. No heading below them counts then. */
function partsOf(path: string): { front: string; body: string } {
  const beginning = beginningOf(path)
  const parts = splitFrontmatter(beginning)
  const isCut = parts.front === '' && /^\ufeff?---\s/.test(beginning) && !parts.head.includes('---')
  return isCut ? { front: splitFrontmatter(readText(path)).front, body: '' } : parts
}

/** What is read of a page for the list. */
export const HEAD_BYTES = 8192
const buffer = Buffer.allocUnsafe(HEAD_BYTES)

/** Empty when the file can't be read. */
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
