import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { splitFrontmatter } from '../../shared/front-matter.ts'
import { writeFileAtomic } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { createHook } from '../foundation/hook.ts'
import { invalidateWikiPage } from './corpus.ts'
import { assertWikiName, resolveWikiPath, slugify } from './wikis.ts'

/** Pages went or changed otherwise than by the user's typing: the search index wants to know. */
export const pagesChanged = createHook()

export async function readWikiPage(wiki: string, relPath: string): Promise<{ content: string }> {
  return { content: await readFile(resolveWikiPath(wiki, relPath), 'utf8') }
}

const TITLE_CHARS = 120

/** Makes an empty page and answers its path in the wiki. */
export async function newWikiPage(wiki: string, wanted: string): Promise<string> {
  assertWikiName(wiki)
  const title = wanted.trim().slice(0, TITLE_CHARS) || 'Untitled'
  const front = `---\ntitle: ${JSON.stringify(title)}\ncreated: "${new Date().toISOString()}"\n---\n\n`
  const folder = dataPath('wiki', wiki, 'wiki')
  await mkdir(folder, { recursive: true })
  const stem = slugify(title)
  // Pages of these two names would never show up in a list.
  for (let number = stem === 'index' || stem === 'log' ? 2 : 1; ; number++) {
    const name = number === 1 ? `${stem}.md` : `${stem}-${number}.md`
    if (await writeNewFile(join(folder, name), front)) return `wiki/${name}`
  }
}

/** False when there is a file of that name. */
async function writeNewFile(path: string, text: string): Promise<boolean> {
  try {
    await writeFile(path, text, { flag: 'wx' })
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false
    throw error
  }
}

/** Replaces what stands under the front matter. */
export async function writePageBody(wiki: string, relPath: string, body: string): Promise<void> {
  assertWikiName(wiki)
  if (!relPath.endsWith('.md')) throw new Error('Only .md pages are writable')
  const path = resolveWikiPath(wiki, relPath)
  const { head } = splitFrontmatter(await readFile(path, 'utf8'))
  const front = head && !head.endsWith('\n') ? `${head}\n` : head
  await writeFileAtomic(path, `${front}${body.trimEnd()}\n`)
}

/** A page that is already gone counts as deleted. */
export async function deleteWikiPage(wiki: string, relPath: string): Promise<void> {
  await rm(resolveWikiPath(wiki, relPath), { force: true })
  invalidateWikiPage(wiki, relPath)
  pagesChanged.emit()
}
