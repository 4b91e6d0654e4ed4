import { existsSync } from 'node:fs'
import { readFile, rm } from 'node:fs/promises'
import type { PagePlace } from '../../shared/contract/knowledge.ts'
import { splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { excerpt } from '../../shared/text.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { createHook } from '../foundation/hook.ts'
import { readToChange } from '../foundation/read-text.ts'
import { endedLike } from './front-lines.ts'
import { invalidateWikiPage } from './page-list.ts'
import { assertWikiName, resolveWikiPath, slugify } from './wikis.ts'

/** Pages went or changed otherwise than by the user's typing. */
export const pagesChanged = createHook()

/** A page is gone: what others keep about it goes with it. */
export const pageDeleted = createHook<[page: PagePlace]>()
/** A page has another place, and with it all that is known of it. */
export const pageMoved = createHook<[from: PagePlace, to: PagePlace]>()

export async function readWikiPage(wiki: string, relPath: string): Promise<{ content: string }> {
  return { content: await readFile(resolveWikiPath(wiki, relPath), 'utf8') }
}

const TITLE_CHARS = 120

/** Makes an empty page and answers its path in the wiki. */
export async function newWikiPage(wiki: string, wanted: string): Promise<string> {
  assertWikiName(wiki)
  const title = excerpt(wanted.trim(), 0, TITLE_CHARS) || 'Untitled'
  const front = `---\ntitle: ${JSON.stringify(title)}\ncreated: "${new Date().toISOString()}"\n---\n\n`
  const stem = slugify(title)
  // Pages of these two names would never show up in a list.
  for (let number = stem === 'index' || stem === 'log' ? 2 : 1; ; number++) {
    const relPath = `wiki/${number === 1 ? stem : `${stem}-${number}`}.md`
    const path = resolveWikiPath(wiki, relPath)
    if (existsSync(path)) continue
    writeFileAtomicSync(path, front)
    return relPath
  }
}

/** Replaces what stands under the front matter; with `over`, only when that is still what stands there. */
export async function writePageBody(
  wiki: string,
  relPath: string,
  body: string,
  over?: string,
): Promise<void> {
  assertWikiName(wiki)
  if (!relPath.endsWith('.md')) throw new Error('Only .md pages are writable')
  const path = resolveWikiPath(wiki, relPath)
  // In one go: an editor saves while it is typed in, and the last text must be the one that stays.
  const page = readToChange(path)
  const { head, body: stored } = splitFrontmatter(page)
  if (over !== undefined && stored !== over) throw new Error('This page has just changed — try again.')
  const front = head.includes('---') && !head.endsWith('\n') ? `${head}\n` : head
  // No editor keeps the line ends of Windows.
  writeFileAtomicSync(path, front + endedLike(page, `${body.trimEnd()}\n`))
}

/** A page that is already gone counts as deleted. */
export async function deleteWikiPage(wiki: string, relPath: string): Promise<void> {
  await rm(resolveWikiPath(wiki, relPath), { force: true })
  invalidateWikiPage(wiki, relPath)
  pageDeleted.emit({ wiki, relPath })
  pagesChanged.emit()
}
