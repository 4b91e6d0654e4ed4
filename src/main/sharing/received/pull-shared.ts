// Brings in what other people share with the user: each page is kept in a wiki of its own, as long as it is shared.

import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { dirname, extname, join } from 'node:path'
import type { SharePullResult } from '../../../shared/contract/sharing.ts'
import { fieldIn, splitFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { SHARED_WIKI } from '../../../shared/knowledge/page-place.ts'
import { clip, errMsg } from '../../../shared/text.ts'
import { isRecord, record, rowsIn, text, texts } from '../../../shared/untrusted.ts'
import { activeSpace, LOCAL_SPACE, spaceFor } from '../../account/account-space.ts'
import { freeName } from '../../documents/kept-files.ts'
import { writeFileInBackground } from '../../foundation/atomic-write.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { readText } from '../../foundation/read-text.ts'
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
import { refusalIn, replyIn, sendToGateway } from '../share-gateway.ts'
import { fileOf, keptName, placeFor, readSharedPage, type SharedPage } from './shared-page.ts'

const FIRST_PULL_MS = 15_000
const PULL_EVERY_MS = 15 * 60_000
const LIST_MS = 20_000
const PAGE_MS = 60_000

/** What was written for each share, by its id. */
const index = stateFile(
  () => dataPath('wiki', SHARED_WIKI, '.index.json'),
  (stored) =>
    rowsIn(stored, ({ updatedAt, relPath, assets }) => ({
      updatedAt: text(updatedAt),
      relPath: text(relPath),
      /** The names of its pictures. */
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

/** Joins the pull that runs already. */
export function pullShared({ notify: isTold = false } = {}): Promise<SharePullResult> {
  running ??= pull(isTold).finally(() => {
    running = null
  })
  return running
}

async function pull(isTold: boolean): Promise<SharePullResult> {
  const result: SharePullResult = { added: 0, updated: 0, removed: 0, offline: !isOnlineQuick() }
  if (result.offline) return result
  const space = activeSpace()
  // The data here may still be another account's, or that of nobody who is signed in.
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
      if (known?.updatedAt === updatedAt && isThere(known.relPath)) continue
      const page = await fetchPage(id)
      if (activeSpace() !== space) break
      if (!page) continue
      await keepPage(page, updatedAt)
      if (known) result.updated++
      else arrivals.push(page)
    }
  } finally {
    // What did arrive is not told of a second time when the next pull brings the rest.
    result.added = arrivals.length
    if (result.added + result.updated + result.removed > 0) {
      pagesChanged.emit()
      pushToAll('share:changed')
    }
    if (isTold && arrivals.length > 0) tellOf(arrivals)
  }
  return result
}

/** A damaged index begins anew, and its pages have to go too once they are shared no more: they say themselves which they are. */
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

/** When each share has changed last, by its id; null while there is no sharing. */
async function listShared(): Promise<Map<string, string> | null> {
  const response = await sendToGateway('/v1/shared', { timeoutMs: LIST_MS })
  if (response.status === 503) {
    await response.body?.cancel()
    return null
  }
  if (!response.ok) throw await refusalIn(response, "Couldn't check for shared pages.")
  const { items } = record(await replyIn(response))
  const isItem = (item: unknown) =>
    isRecord(item) && [item.id, item.owner_email, item.title].every((value) => typeof value === 'string')
  // What is missing in a list that can't be read would count as shared no more.
  if (!Array.isArray(items) || !items.every(isItem)) {
    throw new Error("Couldn't read the list of shared pages just now — I'll check again on the next sync.")
  }
  return new Map(items.map(({ id, updated_at }) => [id, text(updated_at)]))
}

/** Null when it can't be had right now, which must not keep the others away: the next pull tries again. */
async function fetchPage(id: string): Promise<SharedPage | null> {
  const response = await sendToGateway(`/v1/shared/${encodeURIComponent(id)}`, { timeoutMs: PAGE_MS })
  try {
    if (!response.ok) throw new Error(`HTTP ${response.status}`)
    return readSharedPage(id, record(await replyIn(response)))
  } catch (error) {
    console.warn(`[share] the shared page ${id} is left out: ${errMsg(error)}`)
    await response.body?.cancel().catch(() => {})
    return null
  }
}

async function keepPage(page: SharedPage, updatedAt: string): Promise<void> {
  const { [page.id]: known, ...others } = index.read()
  const taken = new Set(Object.values(others).flatMap(({ relPath, assets }) => [relPath, ...assets]))
  // A page keeps its place when its title changes: links lead there.
  const relPath = known && pathOf(known.relPath) ? known.relPath : freeFile(placeFor(page), taken)
  const path = resolveWikiPath(SHARED_WIKI, relPath)

  const names = new Map<string, string>()
  for (const [name, image] of page.images) {
    const keptAs = freeFile(keptName(page, name), taken)
    const isKept = await writeFileInBackground(imagePath(path, keptAs), [image]).then(
      () => true,
      (error) => console.warn(`[share] a picture is left out: ${errMsg(error)}`),
    )
    if (isKept) names.set(name, keptAs)
  }
  await writeFileInBackground(path, [Buffer.from(fileOf(page, names))])
  invalidateWikiPage(SHARED_WIKI, relPath)
  const assets = [...names.values()]
  index.change((pages) => {
    pages[page.id] = { updatedAt, relPath, assets }
  })
  const gone = known?.assets.filter((name) => !assets.some((kept) => isSameFile(kept, name))) ?? []
  await removeImages(path, gone)
}

/** False when the page could not be taken away, which the next pull tries again. */
async function removePage(id: string): Promise<boolean> {
  const { relPath, assets } = index.read()[id]!
  const path = pathOf(relPath)
  if (path) {
    try {
      await rm(path, { force: true })
    } catch (error) {
      console.warn(`[share] a page that is shared no more stays: ${errMsg(error)}`)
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

/** Null for a path that leads out of the wiki, as only somebody else can have written it into the index. */
function pathOf(relPath: string): string | null {
  try {
    return resolveWikiPath(SHARED_WIKI, relPath)
  } catch {
    return null
  }
}

function isThere(relPath: string): boolean {
  const path = pathOf(relPath)
  return path !== null && existsSync(path)
}

/** Some disks don't tell capital letters from small ones. */
const isSameFile = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()

function freeFile(name: string, taken: Set<string>): string {
  const ending = extname(name)
  const stem = name.slice(0, name.length - ending.length)
  return freeName(stem, (free) => taken.has(free + ending)) + ending
}

const TOLD = 3
const NOTICE_CHARS = 200

function tellOf(arrivals: SharedPage[]): void {
  const lines = arrivals.slice(0, TOLD).map(({ owner, title }) => `${owner.replace(/@.*/, '')} · ${title}`)
  notify(
    arrivals.length === 1 ? 'Shared with you' : `${arrivals.length} pages shared with you`,
    clip(lines.join('\n'), NOTICE_CHARS),
    () => sendToMainWindow('open-shared'),
  )
}
