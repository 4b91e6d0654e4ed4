// Takes in what the user's phone has recorded and saved. It waits in the account's mailbox on the gateway, sealed, and
// goes from there only when it is safe here: after a crash the next look finds it again and goes on where it ended.

import { rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { desktop } from '../../platform/desktop.ts'
import { errMsg } from '../../shared/text.ts'
import { list, record } from '../../shared/untrusted.ts'
import { activeSpace, LOCAL_SPACE, spaceFor } from '../account/account-space.ts'
import { itemKey, keyId, UnreadableError } from '../account/sync-envelope.ts'
import { ensureSyncKey, findSyncKey } from '../account/sync-key.ts'
import { foldersIn } from '../foundation/read-folder.ts'
import { gatewayDownload, gatewayFetch } from '../gateway/gateway.ts'
import { wasDone } from '../gateway/reply.ts'
import { folderForId, hasSession, meetingsRoot, UNFINISHED } from '../meetings/meeting-folders.ts'
import { getIdentity } from '../service/local-service.ts'
import { pushToAll } from '../windows/push.ts'
import { clipsRoot, isClipHere } from './clip-folder.ts'
import { fetchText, type Opened } from './fetch-file.ts'
import { importClip } from './import-clip.ts'
import { idHere, importMeeting, writePage } from './import-meeting.ts'
import { applyMeta, type ItemKind, logId, type MailboxItem, mailboxItem } from './phone-item.ts'
import { NO_KEY, NOT_SEALED, OTHER_KEY, tellOnce, UNREADABLE } from './phone-notices.ts'
import { scheduleTodosPublish } from './todo-sync.ts'

const FIRST_PULL_MS = 25_000
const POLL_MS = 180_000
const REQUEST_MS = 20_000

export function startMobileSync(): void {
  setTimeout(pullMobileMeetings, FIRST_PULL_MS).unref()
  setInterval(pullMobileMeetings, POLL_MS).unref()
  // Whoever comes back from a meeting looks for it.
  desktop.on('window-focus', () => void pullMobileMeetings())
}

let running: Promise<number> | null = null

/** Answers how much was taken in. It never fails: the next look goes on. */
export function pullMobileMeetings(): Promise<number> {
  running ??= pull()
    .catch((error) => {
      console.warn(`[mobileSync] ${errMsg(error)}`)
      return 0
    })
    .finally(() => {
      running = null
    })
  return running
}

async function pull(): Promise<number> {
  const space = activeSpace()
  // The data here may still be another account's, or that of nobody who is signed in.
  if (space === LOCAL_SPACE || spaceFor(await getIdentity()) !== space) return 0
  await sweepStaging().catch((error) => console.warn(`[mobileSync] not tidied: ${errMsg(error)}`))
  return (await pullKind('meetings')) + (await pullKind('clips'))
}

async function pullKind(kind: ItemKind): Promise<number> {
  const entries = await listMailbox(kind)
  if (entries.length === 0) return 0
  const key = await ensureSyncKey()
  let taken = 0
  for (const entry of entries) {
    const item = mailboxItem(entry, kind)
    if (!item) console.warn(`[mobileSync] skipping a mailbox entry with an unexpected id: ${idOf(entry)}`)
    else if (await takeIn(item, key)) taken++
  }
  if (taken > 0) {
    console.log(`[mobileSync] imported ${taken} ${kind.slice(0, -1)}${taken > 1 ? 's' : ''} from the phone`)
  }
  return taken
}

const idOf = (entry: unknown) => logId(String(record(entry).id))

async function listMailbox(kind: ItemKind): Promise<unknown[]> {
  const response = await gatewayDownload(`/v1/sync/${kind}`, REQUEST_MS)
  if (response.ok) {
    const { items, meetings } = record(await response.json())
    return list(items ?? meetings)
  }
  await response.body?.cancel()
  // A gateway may have no mailbox, and an older one has none for clips.
  if (response.status === 503 || (response.status === 400 && kind === 'clips')) return []
  throw new Error(`mailbox list HTTP ${response.status}`)
}

const TRIES = 3

/** How often an upload could not be read. It counts anew once the phone has sent more of it, or all of it again. */
const unreadable = new Map<string, number>()

/** False for what is here already or can't be taken in now. */
async function takeIn(item: MailboxItem, accountKey: Buffer | null): Promise<boolean> {
  const { id, kind, kid, uploadedAt, files } = item
  const upload = `${kind}/${id} ${uploadedAt} ${files.length}`
  if (!item.isSealed) {
    tellOnce('plain', NOT_SEALED)
    return false
  }
  if ((unreadable.get(upload) ?? 0) >= TRIES) return false
  try {
    if (await isHere(item)) {
      await discard(item)
      return false
    }
    const syncKey = await keyOf(kid, accountKey)
    if (!syncKey) return false
    await importItem({ ...item, key: itemKey(syncKey, kind, id) })
    await discard(item)
    return true
  } catch (error) {
    const tries = (unreadable.get(upload) ?? 0) + Number(error instanceof UnreadableError)
    unreadable.set(upload, tries)
    const isOver = tries >= TRIES
    console.warn(`[mobileSync] ${logId(id)}: ${errMsg(error)} — ${isOver ? 'giving up on it' : 'will retry'}`)
    if (isOver) tellOnce(upload, UNREADABLE)
    return false
  }
}

async function isHere({ kind, id }: MailboxItem): Promise<boolean> {
  if (kind === 'clips') return isClipHere(id)
  const meetingId = idHere(id)
  if (!hasSession(folderForId(meetingId))) return false
  // The application may have ended between the two.
  await writePage(meetingId)
  return true
}

/** The account's key that an item was sealed with. The user is told when there is none. */
async function keyOf(kid: string, accountKey: Buffer | null): Promise<Buffer | null> {
  if (!accountKey) tellOnce('nokey', NO_KEY)
  if (!accountKey || !kid) return accountKey
  const known = findSyncKey(kid)
  if (known) return known
  const fresh = await ensureSyncKey(true)
  const found = fresh && keyId(fresh) === kid ? fresh : findSyncKey(kid)
  if (!found) tellOnce(`kid:${kid}`, OTHER_KEY)
  return found
}

async function importItem(sealed: Opened<MailboxItem>): Promise<void> {
  const item = { ...applyMeta(sealed, await fetchText(sealed, 'meta.json')), key: sealed.key }
  if (item.kind === 'clips') return importClip(item)
  pushToAll('meetings:summaryUpdated', { id: await importMeeting(item) })
  scheduleTodosPublish()
}

/** Deletes the phone's copy on the gateway. What stays there is found here at the next look, and deleted then. */
async function discard({ kind, id }: MailboxItem): Promise<void> {
  try {
    const response = await gatewayFetch(`/v1/sync/${kind}/${id}`, { method: 'DELETE' }, REQUEST_MS)
    if (!(await wasDone(response))) throw new Error(`HTTP ${response.status}`)
  } catch (error) {
    console.warn(`[mobileSync] ${logId(id)}: server copy not deleted (${errMsg(error)}); next pull retries`)
  }
}

/** Another machine may be filling a folder that both share. */
const STAGING_KEPT_MS = 3_600_000

/** Takes away what a crash left of unfinished downloads. */
async function sweepStaging(): Promise<void> {
  for (const root of [meetingsRoot(), clipsRoot()]) {
    for (const day of foldersIn(root).filter((name) => /^\d{4}-\d{2}-\d{2}$/.test(name))) {
      for (const name of foldersIn(join(root, day)).filter((one) => one.endsWith(UNFINISHED))) {
        const folder = join(root, day, name)
        const { mtimeMs } = await stat(folder)
        if (Date.now() - mtimeMs > STAGING_KEPT_MS) await rm(folder, { recursive: true, force: true })
      }
    }
  }
}
