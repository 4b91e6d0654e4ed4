// Keeps the to-dos of the phone and of this machine the same. The two never talk to each other: what is here goes to the
// gateway as a sealed file, and what was done on the phone waits there in another one.

import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { errMsg } from '../../shared/text.ts'
import { parsedJson, texts } from '../../shared/untrusted.ts'
import { activeSpace, LOCAL_SPACE, spaceDir, spaceFor } from '../account/account-space.ts'
import { decryptFile, encryptFile, isEncrypted, itemKey, keyId } from '../account/sync-envelope.ts'
import { ensureSyncKey, findSyncKey } from '../account/sync-key.ts'
import { stateFile } from '../foundation/state-file.ts'
import { gatewayDownload, gatewayFetch } from '../gateway/gateway.ts'
import { wasDone } from '../gateway/reply.ts'
import { getIdentity } from '../service/local-service.ts'
import { todosAreWhole } from '../tasks/todos.ts'
import { carryOut, changesIn } from './phone-changes.ts'
import { todosSnapshot } from './todo-snapshot.ts'

const FIRST_PASS_MS = 30_000
const PASS_MS = 120_000
/** Several ticks in a row make one file. */
const PUBLISH_AFTER_MS = 4000
const LONGEST_SILENCE_MS = 20_000
/** Nothing tells how far an upload is. */
const UPLOAD_MS = 5 * 60_000
const DELETE_MS = 10_000
const MOST_SETTLED = 2000

/** The phone's changes that are done with, oldest first. They belong to the account, whichever space is active. */
const settledOf = (space: string) =>
  stateFile(
    () => join(spaceDir(space), 'todos-ops-applied.json'),
    ({ ids }) => ({ ids: texts(ids) }),
  )

export function startTodosSync(): void {
  setTimeout(syncTodos, FIRST_PASS_MS).unref()
  setInterval(syncTodos, PASS_MS).unref()
}

let publishTimer: NodeJS.Timeout | undefined

/** Something that the phone shows has changed. */
export function scheduleTodosPublish(): void {
  clearTimeout(publishTimer)
  publishTimer = setTimeout(() => syncTodos({ pull: false }), PUBLISH_AFTER_MS)
  publishTimer.unref()
}

let running: Promise<void> | null = null
let isAskedAgain = false

/** Fetches what was done on the phone, and sends what is here if that is news. It never fails: the next pass goes on. */
export function syncTodos({ pull = true } = {}): Promise<void> {
  if (running) {
    isAskedAgain = true
    return running
  }
  running = pass(pull)
    .catch((error) => console.warn(`[todosSync] ${errMsg(error)}`))
    .finally(() => {
      running = null
      if (!isAskedAgain) return
      isAskedAgain = false
      void syncTodos({ pull: false })
    })
  return running
}

async function pass(pull: boolean): Promise<void> {
  const space = activeSpace()
  // The data here may still be another account's, or that of nobody who is signed in.
  if (space === LOCAL_SPACE || spaceFor(await getIdentity()) !== space) return
  const key = await ensureSyncKey()
  if (!key) return
  // A change to a to-do that is missing only for now would count as done. The store has logged why it is.
  if (!todosAreWhole()) return

  const fetched = pull ? await fetchChanges(space, key).catch(notFetched) : null
  const isCurrent = await publish(space, key).catch(notPublished)
  // The phone drops its changes once they are gone there, so what replaces them must be there first.
  if (fetched && isCurrent) await forgetChanges(fetched)
}

function notFetched(error: unknown): null {
  console.warn(`[todosSync] pull: ${errMsg(error)}`)
  return null
}

function notPublished(error: unknown): false {
  console.warn(`[todosSync] publish: ${errMsg(error)}`)
  return false
}

/** What the gateway has accepted last; the key counts, since the phone may have lost the old one. */
let published = ''

/** Whether the gateway now has the to-dos as they are here. */
async function publish(space: string, key: Buffer): Promise<boolean> {
  const snapshot = await todosSnapshot(settledOf(space).read().ids)
  if (activeSpace() !== space) return false
  const kid = keyId(key)
  const { generated_at: _, ...content } = snapshot
  const hash = createHash('sha256')
    .update(kid + JSON.stringify(content))
    .digest('hex')
  if (hash === published) return true

  const sealed = encryptFile(
    Buffer.from(JSON.stringify(snapshot)),
    'todos.json',
    itemKey(key, 'state', 'todos'),
  )
  const response = await gatewayFetch(
    `/v1/state/todos?kid=${kid}`,
    {
      method: 'PUT',
      headers: { 'Content-Type': 'application/octet-stream' },
      body: new Uint8Array(sealed),
    },
    UPLOAD_MS,
  )
  if (!(await wasDone(response))) {
    // A gateway may not offer this; then there is no phone to tell.
    if (response.status !== 404) console.warn(`[todosSync] publish HTTP ${response.status}`)
    return false
  }
  published = hash
  console.log(`[todosSync] published ${snapshot.actions.length} action items, ${snapshot.todos.length} notes`)
  return true
}

/** Carries out what was done on the phone. Answers which file may go now; null while some of it is still needed. */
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
  const file = open(blob, kid ? findSyncKey(kid) : key)
  if (!file || activeSpace() !== space) return null

  const settled = settledOf(space)
  const known = settled.read().ids
  const { ids, carriedOut, isWaiting } = await carryOut(changesIn(parsedJson(file)), new Set(known))
  if (ids.length > 0) settled.write({ ids: [...known, ...ids].slice(-MOST_SETTLED) })
  if (carriedOut > 0)
    console.log(`[todosSync] applied ${carriedOut} ${carriedOut === 1 ? 'change' : 'changes'} from the phone`)
  return isWaiting ? null : etag
}

let hasComplained = false

function open(blob: Buffer, key: Buffer | null): string | null {
  const file = key && decryptFile(blob, 'ops.json', itemKey(key, 'state', 'todos-ops'))
  if (file) return file.toString('utf8')
  if (!hasComplained) {
    const why = key && isEncrypted(blob) ? 'could not be decrypted' : 'use a key this Mac does not hold'
    console.warn(`[todosSync] ops from the phone ${why}`)
  }
  hasComplained = true
  return null
}

async function forgetChanges(etag: string): Promise<void> {
  const path = `/v1/state/todos-ops?etag=${encodeURIComponent(etag)}`
  // What stays there is known by its ids the next time.
  const response = await gatewayFetch(path, { method: 'DELETE' }, DELETE_MS).catch(() => null)
  await response?.body?.cancel()
}
