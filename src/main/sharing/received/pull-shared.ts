// Fetches the pages and recaps that other people share with the user, and removes those that are no longer shared.

import type { SharePullResult } from '../../../shared/contract/share.ts'
import { type Texts, textIn } from '../../../shared/interface-language.ts'
import { clip, errMsg } from '../../../shared/text.ts'
import { isRecord, record, text } from '../../../shared/untrusted.ts'
import { activeSpace, LOCAL_SPACE, spaceFor } from '../../account/account-space.ts'
import { ErrorForUser } from '../../foundation/error-for-user.ts'
import { resolveUiLanguage } from '../../foundation/settings.ts'
import { notify } from '../../foundation/system/notify.ts'
import { tryOrLog } from '../../foundation/try-or-log.ts'
import { isOnlineQuick } from '../../gateway/online.ts'
import { pagesChanged } from '../../knowledge/pages.ts'
import { getIdentity } from '../../service/local-service.ts'
import { sendToMainWindow } from '../../windows/main-window.ts'
import { pushToAll } from '../../windows/push.ts'
import { readReply, refusalFrom, sendToGateway } from '../share-gateway.ts'
import { readSharedPage, type SharedPage } from './shared-page.ts'
import { findLostPages, pageExists, removePage, savePage, storedPages } from './stored-pages.ts'

const FIRST_PULL_MS = 15_000
const PULL_EVERY_MS = 15 * 60_000
const LIST_MS = 20_000
const PAGE_MS = 60_000

const NO_LIST: Texts = {
  en: "Couldn't read the list of shared pages just now — I'll check again on the next sync.",
  zh: '暂时读不出别人分享的页面列表——下次同步时再看。',
}
const NOT_CHECKED: Texts = { en: "Couldn't check for shared pages.", zh: '没能检查别人分享的页面。' }

export function startSharePull(): void {
  const pull = () => tryOrLog('[share] pull', () => pullShared({ notify: true }))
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
    for (const id of Object.keys(storedPages())) {
      if (activeSpace() !== space) return result
      if (!listed.has(id) && (await removePage(id))) result.removed++
    }
    for (const [id, updatedAt] of listed) {
      const known = storedPages()[id]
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
