// Fetches the pages and recaps that other people share with the user. They are stored in the wiki of shared pages, and
// removed from there when they are no longer shared.

import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { dirname, extname, join } from 'node:path'
import type { SharePullResult } from '../../../shared/contract/share.ts'
import { type Texts, textIn } from '../../../shared/interface-language.ts'
import { fieldIn, splitFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { SHARED_WIKI } from '../../../shared/knowledge/page-place.ts'
import { clip, errMsg } from '../../../shared/text.ts'
import { isRecord, record, rowsIn, text, texts } from '../../../shared/untrusted.ts'
import { activeSpace, LOCAL_SPACE, spaceFor } from '../../account/account-space.ts'
import { writeFileInBackground } from '../../foundation/atomic-write.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { ErrorForUser } from '../../foundation/error-for-user.ts'
import { freeName, likeName } from '../../foundation/file-name.ts'
import { readText } from '../../foundation/read-text.ts'
import { resolveUiLanguage } from '../../foundation/settings.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { notify } from '../../foundation/system/notify.ts'
import { isOnlineQuick } from '../../gateway/online.ts'
import { invalidateWikiPage, listWikiPages } from '../../knowledge/page-list.ts'
import { pagesChanged } from '../../knowledge/pages.ts'
import { resolveWikiPath } from '../../knowledge/wikis.ts'
import { getIdentity } from '../../service/local-service.ts'
import { sendToMainWindow } from '../../windows/main-window.ts'
import { pushToAll } from '../../windows/push.ts'
import { imagesIn } from '../linked-images.ts'
import { readReply, refusalFrom, sendToGateway } from '../share-gateway.ts'
import {
  pageFileContent,
  pathForPage,
  readSharedPage,
  type SharedPage,
  storedImageName,
} from './shared-page.ts'

const FIRST_PULL_MS = 15_000
const PULL_EVERY_MS = 15 * 60_000
const LIST_MS = 20_000
const PAGE_MS = 60_000

const NO_LIST: Texts = {
  en: "Couldn't read the list of shared pages just now — I'll check again on the next sync.",
  zh: '暂时读不出别人分享的页面列表——下次同步时再看。',
}
const NOT_CHECKED: Texts = { en: "Couldn't check for shared pages.", zh: '没能检查别人分享的页面。' }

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

export function startSharePull(): void {
  const pull = () =>
    pullShared({ notify: true }).catch((error) => console.warn(`[share] pull: ${errMsg(error)}`))
  setTimeout(pull, FIRST_PULL_MS).unref()
  setInterval(pull, PULL_EVERY_MS).unref()
}

let running: Promise<SharePullResult> | null = null

/** Fetches what has changed since the last time. If that is already running, returns the result of the running one. */
export function pullShared({ notify: shouldNotify = false } = {}): Promise<SharePullResult> {
  running ??= pull(shouldNotify).finally(() => {
    running = null
  })
  return running
}

async function pull(shouldNotify: boolean): Promise<SharePullResult> {
  const result: SharePullResult = { added: 0, updated: 0, removed: 0, offline: !isOnlineQuick() }
  if (result.offline) return result
  const space = activeSpace()
  // Another account may have signed in while its own data is not open here yet. Its pages don't belong in this data
  // folder, nor in the one that is used while nobody is signed in.
  if (space === LOCAL_SPACE || spaceFor(await getIdentity()) !== space) return result
  const listed = await listShared()
  if (!listed || activeSpace() !== space) return result

  await findLostPages()
  const arrivals: SharedPage[] = []
  try {
    for (const id of Object.keys(index.read())) {
      if (activeSpace() !== space) return result
      if (!listed.has(id) && (await removePage(id))) result.removed++
    }
    for (const [id, updatedAt] of listed) {
      const known = index.read()[id]
      if (known?.updatedAt === updatedAt && pageExists(known.relPath)) continue
      const page = await fetchPage(id)
      if (activeSpace() !== space) break
      if (!page) continue
      await savePage(page, updatedAt)
      if (known) result.updated++
      else arrivals.push(page)
    }
  } finally {
    // This also happens after an error: the next pull only reports the pages that are still missing.
    result.added = arrivals.length
    if (result.added + result.updated + result.removed > 0) {
      pagesChanged.emit()
      pushToAll('share:changed')
    }
    if (shouldNotify && arrivals.length > 0) notifyAboutPages(arrivals)
  }
  return result
}

/**
 * Adds pages to the index that are missing there, as after the file of the index was damaged. Otherwise they would stay
 * when they are no longer shared. The front matter of each page has the id of its share.
 */
async function findLostPages(): Promise<void> {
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

/** Returns when each share was last changed, by its id, or null while the gateway has sharing switched off. */
async function listShared(): Promise<Map<string, string> | null> {
  const response = await sendToGateway('/v1/shared', { timeoutMs: LIST_MS })
  if (response.status === 503) {
    await response.body?.cancel()
    return null
  }
  if (!response.ok) throw await refusalFrom(response, NOT_CHECKED)
  const { items } = record(await readReply(response))
  const isItem = (item: unknown) =>
    isRecord(item) && [item.id, item.owner_email, item.title].every((value) => typeof value === 'string')
  // Pages that are not in the list are removed here, so a list that can't be read must not count as an empty one.
  if (!Array.isArray(items) || !items.every(isItem)) {
    throw new ErrorForUser(NO_LIST)
  }
  return new Map(items.map(({ id, updated_at }) => [id, text(updated_at)]))
}

/** Returns null if the page can't be fetched now. The other pages are still fetched, and the next pull tries again. */
async function fetchPage(id: string): Promise<SharedPage | null> {
  const response = await sendToGateway(`/v1/shared/${encodeURIComponent(id)}`, { timeoutMs: PAGE_MS })
  try {
    if (!response.ok) throw new Error(`HTTP ${response.status}`)
    return readSharedPage(id, record(await readReply(response)))
  } catch (error) {
    console.warn(`[share] the shared page ${id} is left out: ${errMsg(error)}`)
    await response.body?.cancel().catch(() => {})
    return null
  }
}

async function savePage(page: SharedPage, updatedAt: string): Promise<void> {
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
async function removePage(id: string): Promise<boolean> {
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

function pageExists(relPath: string): boolean {
  const path = safePathOf(relPath)
  return path !== null && existsSync(path)
}

function freeFile(name: string, taken: string[]): string {
  const ending = extname(name)
  const stem = name.slice(0, name.length - ending.length)
  return freeName(stem, (free) => taken.some((one) => likeName(one) === likeName(free + ending))) + ending
}

const LISTED_PAGES = 3
const NOTICE_CHARS = 200

function notifyAboutPages(arrivals: SharedPage[]): void {
  const lines = arrivals
    .slice(0, LISTED_PAGES)
    .map(({ owner, title }) => `${owner.replace(/@.*/, '')} · ${title}`)
  const count = arrivals.length
  notify(
    textIn(resolveUiLanguage(), {
      en: count === 1 ? 'Shared with you' : `${count} pages shared with you`,
      zh: count === 1 ? '有人分享给你' : `有 ${count} 个页面分享给你`,
    }),
    clip(lines.join('\n'), NOTICE_CHARS),
    () => sendToMainWindow('open-shared'),
  )
}
