// Keeps the to-dos on the phone and on this machine the same. The two exchange encrypted files through the gateway:
// this machine uploads its to-dos, and the phone uploads the changes that the user has made there.

import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { desktop } from '../../platform/desktop.ts'
import { errMsg } from '../../shared/text.ts'
import { numbersIn, parsedJson, texts } from '../../shared/untrusted.ts'
import { activeSpace, LOCAL_SPACE, spaceFor } from '../account/account-space.ts'
import { spaceDir } from '../account/space-links.ts'
import { decryptFile, encryptFile, isEncrypted, itemKey, keyId } from '../account/sync-envelope.ts'
import { ensureSyncKey, findSyncKey } from '../account/sync-key.ts'
import { stateFile } from '../foundation/state-file.ts'
import { gatewayDownload, gatewayFetch } from '../gateway/gateway.ts'
import { wasDone } from '../gateway/reply.ts'
import { getIdentity } from '../service/local-service.ts'
import { todosAreWhole } from '../tasks/todo-store.ts'
import { applyChanges, changesIn, type KnownChanges } from './phone-changes.ts'
import { todosSnapshot } from './todo-snapshot.ts'

const FIRST_PASS_MS = 30_000
const PASS_MS = 120_000
/** Several changes in a row are sent together. */
const PUBLISH_AFTER_MS = 4000
const LONGEST_SILENCE_MS = 20_000
/** For the whole upload, since its progress can't be seen. */
const UPLOAD_MS = 5 * 60_000
const DELETE_MS = 10_000
const MOST_HANDLED = 2000

/** What is known of the phone's changes is stored in the account's own space, even if another one becomes active meanwhile. */
const knownChanges = (space: string) =>
  stateFile<KnownChanges>(
    () => join(spaceDir(space), 'todos-ops-applied.json'),
    ({ ids, waiting }) => ({ ids: texts(ids), waiting: numbersIn(waiting) }),
  )

export function startTodosSync(): void {
  setTimeout(syncTodos, FIRST_PASS_MS).unref()
  setInterval(syncTodos, PASS_MS).unref()
  // A user who comes back to this machine expects to find what they have just done on the phone.
  desktop.on('window-focus', () => void syncTodos())
}

let publishTimer: NodeJS.Timeout | undefined

/** To be called when something has changed that the phone shows. */
export function scheduleTodosPublish(): void {
  clearTimeout(publishTimer)
  publishTimer = setTimeout(() => syncTodos({ pull: false }), PUBLISH_AFTER_MS)
  publishTimer.unref()
}

let running: Promise<void> | null = null
/** The sync that was requested while another one was running, and follows it. */
let next: { pull: boolean } | null = null

/**
 * Applies the changes from the phone, and uploads the to-dos of this machine if they have changed. Never throws: the
 * next call tries again. If a sync is already running, another one follows it.
 */
export function syncTodos({ pull = true } = {}): Promise<void> {
  if (running) {
    next = { pull: pull || next?.pull === true }
    return running
  }
  running = syncOnce(pull)
    .catch((error) => console.warn(`[todosSync] ${errMsg(error)}`))
    .finally(() => {
      running = null
      const options = next
      next = null
      if (options) void syncTodos(options)
    })
  return running
}

async function syncOnce(pull: boolean): Promise<void> {
  const space = activeSpace()
  // Another account may have signed in while its own data is not open here yet. These to-dos are not theirs.
  if (space === LOCAL_SPACE || spaceFor(await getIdentity()) !== space) return
  const key = await ensureSyncKey()
  if (!key) return
  // While the file of to-dos can't be read, all of them seem to be missing, and changes to them would be given up.
  // `todosAreWhole` has logged the reason.
  if (!todosAreWhole()) return

  const fetched = pull ? await fetchChanges(space, key).catch(logFetchError) : null
  const isCurrent = await publish(space, key).catch(logPublishError)
  // When its changes are gone from the gateway, the phone shows only the uploaded to-dos. So these have to be current
  // first.
  if (fetched && isCurrent) await deleteChanges(fetched)
}

function logFetchError(error: unknown): null {
  console.warn(`[todosSync] pull: ${errMsg(error)}`)
  return null
}

function logPublishError(error: unknown): false {
  console.warn(`[todosSync] publish: ${errMsg(error)}`)
  return false
}

/**
 * A hash of the last upload, to recognise when there is nothing new. It includes the key: after a change of keys, the
 * phone may not be able to read the old upload.
 */
let published = ''

/** Uploads the to-dos if they have changed. Returns whether the gateway now has the current ones. */
async function publish(space: string, key: Buffer): Promise<boolean> {
  const snapshot = await todosSnapshot(knownChanges(space).read().ids)
  if (activeSpace() !== space) return false
  const kid = keyId(key)
  const { generated_at: _, ...content } = snapshot
  const hash = createHash('sha256')
    .update(kid + JSON.stringify(content))
    .digest('hex')
  if (hash === published) return true

  const encrypted = encryptFile(
    Buffer.from(JSON.stringify(snapshot)),
    'todos.json',
    itemKey(key, 'state', 'todos'),
  )
  const response = await gatewayFetch(
    `/v1/state/todos?kid=${kid}`,
    {
      method: 'PUT',
      headers: { 'Content-Type': 'application/octet-stream' },
      body: new Uint8Array(encrypted),
    },
    UPLOAD_MS,
  )
  if (!(await wasDone(response))) {
    // Gateways without this feature answer 404. Then there is no phone that reads the to-dos.
    if (response.status !== 404) console.warn(`[todosSync] publish HTTP ${response.status}`)
    return false
  }
  published = hash
  console.log(`[todosSync] published ${snapshot.actions.length} action items, ${snapshot.todos.length} notes`)
  return true
}

/**
 * Applies the changes from the phone. Returns the version (ETag) of their file if it can be deleted now, or null if
 * there is none or some changes have to be tried again.
 */
async function fetchChanges(space: string, key: Buffer): Promise<string | null> {
  const response = await gatewayDownload('/v1/state/todos-ops', LONGEST_SILENCE_MS)
  if (!response.ok) {
    await response.body?.cancel()
    if (response.status === 404) return null
    throw new Error(`ops HTTP ${response.status}`)
  }
  const etag = response.headers.get('etag') ?? ''
  const kid = response.headers.get('x-ombrel-kid') ?? ''
  const blob = Buffer.from(await response.arrayBuffer())
  const file = decryptChanges(blob, kid ? findSyncKey(kid) : key)
  if (!file || activeSpace() !== space) return null

  const stored = knownChanges(space)
  const known = stored.read()
  const { ids, waiting, applied } = await applyChanges(changesIn(parsedJson(file)), known)
  const now: KnownChanges = { ids: [...known.ids, ...ids].slice(-MOST_HANDLED), waiting }
  if (!isDeepStrictEqual(now, known)) stored.write(now)
  if (applied > 0)
    console.log(`[todosSync] applied ${applied} ${applied === 1 ? 'change' : 'changes'} from the phone`)
  return Object.keys(waiting).length > 0 ? null : etag
}

let hasWarned = false

function decryptChanges(blob: Buffer, key: Buffer | null): string | null {
  const file = key && decryptFile(blob, 'ops.json', itemKey(key, 'state', 'todos-ops'))
  if (file) return file.toString('utf8')
  if (!hasWarned) {
    const why = key && isEncrypted(blob) ? 'could not be decrypted' : 'use a key this Mac does not hold'
    console.warn(`[todosSync] ops from the phone ${why}`)
  }
  hasWarned = true
  return null
}

async function deleteChanges(etag: string): Promise<void> {
  const path = `/v1/state/todos-ops?etag=${encodeURIComponent(etag)}`
  // If this fails, the next sync fetches the same changes again and recognises their ids.
  const response = await gatewayFetch(path, { method: 'DELETE' }, DELETE_MS).catch(() => null)
  await response?.body?.cancel()
}
