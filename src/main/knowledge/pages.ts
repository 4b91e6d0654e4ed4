// Creates, reads, writes and deletes single pages, and tells other rooms about changes.

import { existsSync } from 'node:fs'
import { readFile, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { PagePlace } from '../../shared/contract/wiki.ts'
import { splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { NEW_PAGE_TITLE } from '../../shared/knowledge/page-title.ts'
import { excerpt } from '../../shared/text.ts'
import { flushSoon, writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { createHook } from '../foundation/hook.ts'
import { readText, readToChange } from '../foundation/read-text.ts'
import { withLineEndsOf } from './edit-front-matter.ts'
import { invalidateWikiPage } from './page-list.ts'
import { assertWikiName, resolveWikiPath, slugify } from './wikis.ts'

/** Tells that pages were created, changed or deleted other than by the user's typing. */
export const pagesChanged = createHook()

/** Tells that a page was deleted, with its text, so that everything that was stored about it or written from it can go, too. */
export const pageDeleted = createHook<[page: PagePlace, text: string]>()

export async function readWikiPage(wiki: string, relPath: string): Promise<{ content: string }> {
  return { content: await readFile(resolveWikiPath(wiki, relPath), 'utf8') }
}

const TITLE_CHARS = 120

/** Creates an empty page and returns its path in the wiki. */
export async function newWikiPage(wiki: string, wanted: string): Promise<string> {
  assertWikiName(wiki)
  const title = excerpt(wanted.trim(), 0, TITLE_CHARS) || NEW_PAGE_TITLE
  const front = `---\ntitle: ${JSON.stringify(title)}\ncreated: "${new Date().toISOString()}"\n---\n\n`
  const stem = slugify(title)
  // The list of pages leaves out "index" and "log", so no page may get these names.
  for (let number = stem === 'index' || stem === 'log' ? 2 : 1; ; number++) {
    const relPath = `wiki/${number === 1 ? stem : `${stem}-${number}`}.md`
    const path = resolveWikiPath(wiki, relPath)
    if (existsSync(path)) continue
    writeFileAtomicSync(path, front)
    return relPath
  }
}

/**
 * Replaces the text below the front matter. `over` is the text that the caller expects there: if the page has another
 * one by now, this throws.
 */
export async function writePageBody(
  wiki: string,
  relPath: string,
  body: string,
  over?: string,
): Promise<void> {
  assertWikiName(wiki)
  if (!relPath.endsWith('.md')) throw new Error('Only .md pages are writable')
  const path = resolveWikiPath(wiki, relPath)
  // Nothing waits between reading and writing. An editor saves while the user types, and the last text must win.
  const page = readToChange(path)
  const { head, body: stored } = splitFrontmatter(page)
  if (over !== undefined && stored !== over) {
    throw new ErrorForUser({
      en: 'This page has just changed — try again.',
      zh: '这个页面刚刚有改动——请再试一次。',
    })
  }
  const front = head.includes('---') && !head.endsWith('\n') ? `${head}\n` : head
  const text = `${body.trimEnd()}\n`
  // A text that begins between two rules would be taken for front matter. An empty one above it prevents that.
  const isTakenForFront = splitFrontmatter(front + text).head !== front
  const written = (isTakenForFront ? '---\n---\n' : '') + text
  writeFileAtomicSync(path, front + withStoredLineEnds(written, stored, withLineEndsOf(page, '\n')))
}

/**
 * The editor only knows "\n". Lines above and below the change keep the ends that they have in the file, where several programs
 * may have written. A line in the place of another one gets its end, and further lines get `lineEnd`.
 */
function withStoredLineEnds(text: string, stored: string, lineEnd: string): string {
  const linesOf = (body: string) => body.match(/[^\n]*\n/g) ?? []
  const [lines, before] = [linesOf(text), linesOf(stored)]
  const isKept = (at: number, was: number) =>
    before[was] !== undefined && lines[at] === before[was].replace(/\r\n$/, '\n')
  const changed = lines.findIndex((_, at) => !isKept(at, at))
  const start = changed < 0 ? lines.length : changed
  const shift = before.length - lines.length
  const end = lines.findLastIndex((_, at) => at < start || at + shift < start || !isKept(at, at + shift))
  return lines
    .map((line, at) => {
      if (at < start) return before[at]
      if (at > end) return before[at + shift]
      return line.slice(0, -1) + (before[at]?.endsWith('\r\n') ? '\r\n' : lineEnd)
    })
    .join('')
}

/** Deletes a page. Does not fail when the page is already gone. */
export async function deleteWikiPage(wiki: string, relPath: string): Promise<void> {
  const path = resolveWikiPath(wiki, relPath)
  const text = readText(path)
  await rm(path, { force: true })
  flushSoon(dirname(path))
  invalidateWikiPage(wiki, relPath)
  pageDeleted.emit({ wiki, relPath }, text)
  pagesChanged.emit()
}
