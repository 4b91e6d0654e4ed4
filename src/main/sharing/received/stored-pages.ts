// The pages and recaps of other people, as they are stored in the wiki of shared pages, with their pictures.

import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { dirname, extname, join } from 'node:path'
import { fieldIn, splitFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { SHARED_WIKI } from '../../../shared/knowledge/page-place.ts'
import { errMsg } from '../../../shared/text.ts'
import { rowsIn, text, texts } from '../../../shared/untrusted.ts'
import { writeFileInBackground } from '../../foundation/atomic-write.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { freeName, likeName } from '../../foundation/file-name.ts'
import { readText } from '../../foundation/read-text.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { invalidateWikiPage, listWikiPages } from '../../knowledge/page-list.ts'
import { resolveWikiPath } from '../../knowledge/wikis.ts'
import { imagesIn } from '../linked-images.ts'
import { pageFileContent, pathForPage, type SharedPage, storedImageName } from './shared-page.ts'

/** The files that were written for each share, by the id of the share. */
const index = stateFile(
  () => dataPath('wiki', SHARED_WIKI, '.index.json'),
  (stored) =>
    rowsIn(stored, ({ updatedAt, relPath, assets }) => ({
      updatedAt: text(updatedAt),
      relPath: text(relPath),
      /** The file names of the pictures of the page. */
      assets: texts(assets).filter((name) => /^[A-Za-z0-9][\w.-]*$/.test(name)),
    })),
)

export const storedPages = () => index.read()

/**
 * Adds pages to the index that are missing there, as after the file of the index was damaged. Otherwise they would stay
 * when they are no longer shared. The front matter of each page has the id of its share.
 */
export async function findLostPages(): Promise<void> {
  const known = index.read()
  const places = new Set(Object.values(known).map(({ relPath }) => relPath))
  for (const { wiki, relPath } of await listWikiPages()) {
    if (wiki !== SHARED_WIKI || places.has(relPath)) continue
    const { front, body } = splitFrontmatter(readText(resolveWikiPath(wiki, relPath)))
    const id = fieldIn(front, 'share_id')
    if (!id || id in known) continue
    index.change((pages) => {
      pages[id] = { updatedAt: '', relPath, assets: imagesIn(body) }
    })
  }
}

export async function savePage(page: SharedPage, updatedAt: string): Promise<void> {
  const { [page.id]: known, ...others } = index.read()
  const taken = Object.values(others).flatMap(({ relPath, assets }) => [relPath, ...assets])
  // The path contains the first title of the page and stays when the title changes, so that links to the page still
  // work.
  const relPath = known && safePathOf(known.relPath) ? known.relPath : freeFile(pathForPage(page), taken)
  const path = resolveWikiPath(SHARED_WIKI, relPath)

  const names = new Map<string, string>()
  for (const [name, image] of page.images) {
    const storedAs = freeFile(storedImageName(page, name), taken)
    const isStored = await writeFileInBackground(imagePath(path, storedAs), [image]).then(
      () => true,
      (error) => console.warn(`[share] a picture is left out: ${errMsg(error)}`),
    )
    if (!isStored) continue
    names.set(name, storedAs)
    taken.push(storedAs)
  }
  await writeFileInBackground(path, [Buffer.from(pageFileContent(page, names))])
  invalidateWikiPage(SHARED_WIKI, relPath)
  const assets = [...names.values()]
  index.change((pages) => {
    pages[page.id] = { updatedAt, relPath, assets }
  })
  const gone = known?.assets.filter((name) => !assets.some((kept) => likeName(kept) === likeName(name))) ?? []
  await removeImages(path, gone)
}

/** Returns false if the page could not be removed. The next pull tries again. */
export async function removePage(id: string): Promise<boolean> {
  const { relPath, assets } = index.read()[id]!
  const path = safePathOf(relPath)
  if (path) {
    try {
      await rm(path, { force: true })
    } catch (error) {
      console.warn(`[share] a page that is no longer shared could not be removed: ${errMsg(error)}`)
      return false
    }
    await removeImages(path, assets)
    invalidateWikiPage(SHARED_WIKI, relPath)
  }
  index.change((pages) => {
    delete pages[id]
  })
  return true
}

async function removeImages(pagePath: string, names: string[]): Promise<void> {
  for (const name of names) await rm(imagePath(pagePath, name), { force: true }).catch(() => {})
}

const imagePath = (pagePath: string, name: string) => join(dirname(pagePath), 'assets', name)

/**
 * Returns null for a path outside the wiki. Ombrel never writes one, but another program could have changed the index.
 */
function safePathOf(relPath: string): string | null {
  try {
    return resolveWikiPath(SHARED_WIKI, relPath)
  } catch {
    return null
  }
}

export function pageExists(relPath: string): boolean {
  const path = safePathOf(relPath)
  return path !== null && existsSync(path)
}

function freeFile(name: string, taken: string[]): string {
  const ending = extname(name)
  const stem = name.slice(0, name.length - ending.length)
  return freeName(stem, (free) => taken.some((one) => likeName(one) === likeName(free + ending))) + ending
}
