// The key that protects what the Mac and the phone exchange. It belongs to the account and comes from the gateway. Here
// it lies in the account's space, sealed by the keychain, together with the keys that it has replaced.

import { copyFileSync, existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { desktop } from '../../platform/desktop.ts'
import { list } from '../../shared/untrusted.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { gatewayFetch } from '../gateway/gateway.ts'
import { getIdentity } from '../service/local-service.ts'
import { activeSpace, LOCAL_SPACE, spaceFor } from './account-space.ts'
import { spaceDir } from './space-links.ts'
import { keyId } from './sync-envelope.ts'

interface SyncKeyRing {
  current: Buffer
  /** The keys that were replaced, newest first. They open what the phone sealed before the change. */
  previous: Buffer[]
}

const KEY_BYTES = 32
const MOST_PREVIOUS = 5
const REFRESH_MS = 600_000

let lastFetch: { at: number; space: string } | null = null

/**
 * Returns the account's key, which is fetched from the gateway when the stored one is missing or old. Returns null when
 * there is no key to use.
 */
export async function ensureSyncKey(force = false): Promise<Buffer | null> {
  const space = activeSpace()
  if (space === LOCAL_SPACE) return null
  const have = loadSyncKey()
  const isFresh = lastFetch?.space === space && Date.now() - lastFetch.at < REFRESH_MS
  if (have && isFresh && !force) return have

  const identity = await getIdentity()
  if (!identity.signedIn) return have
  // The data that is open belongs to another account: it must not get this account's key, nor lend its own.
  if (spaceFor(identity) !== space) return null
  try {
    const fetched = await fetchSyncKey()
    if (!fetched) return have
    // The user may have signed out or changed accounts while the gateway answered.
    const accountNow = spaceFor(await getIdentity())
    if (accountNow !== space || activeSpace() !== space) return null
    if (!have?.equals(fetched)) {
      adoptKey(fetched)
      const replaced = have ? ` (replacing ${keyId(have)})` : ''
      console.log(`[syncKey] account key ${keyId(fetched)} in use${replaced}`)
    }
    lastFetch = { at: Date.now(), space }
    return fetched
  } catch {
    return have
  }
}

async function fetchSyncKey(): Promise<Buffer | null> {
  const response = await gatewayFetch('/v1/sync/key', {}, 15_000)
  if (!response.ok) {
    await response.body?.cancel()
    return null
  }
  const { key_b64: encoded, kid } = (await response.json()) as { key_b64?: unknown; kid?: string }
  const key = decodeKey(encoded, 'base64')
  return key && (!kid || kid === keyId(key)) ? key : null
}

/** Returns the stored key without asking the gateway. */
export function loadSyncKey(): Buffer | null {
  return loadRing()?.current ?? null
}

/** Returns the key with this id, which may have been replaced. Synced items name their key by its id. */
export function findSyncKey(kid: string): Buffer | null {
  const ring = loadRing()
  return (ring && [ring.current, ...ring.previous].find((key) => keyId(key) === kid)) ?? null
}

export function syncKeyStatus(): { present: boolean; kid?: string } {
  const key = loadSyncKey()
  return key ? { present: true, kid: keyId(key) } : { present: false }
}

function adoptKey(key: Buffer): void {
  const ring = loadRing()
  if (ring?.current.equals(key)) return
  const replaced = ring ? [ring.current, ...ring.previous] : []
  storeRing({ current: key, previous: replaced.filter((old) => !old.equals(key)).slice(0, MOST_PREVIOUS) })
}

function ringPath(space: string): string {
  return join(spaceDir(space), 'sync-key')
}

function loadRing(): SyncKeyRing | null {
  const space = activeSpace()
  if (space === LOCAL_SPACE) return null
  try {
    const sealed = readFileSync(ringPath(space))
    return desktop.keychain.isAvailable() ? parseRing(desktop.keychain.unseal(sealed)) : null
  } catch {
    return null
  }
}

function parseRing(text: string): SyncKeyRing | null {
  // Earlier versions sealed the bare key.
  const ring = text.startsWith('{') ? JSON.parse(text) : { current: text }
  const current = decodeKey(ring.current, 'base64url')
  return (
    current && { current, previous: list(ring.previous).flatMap((key) => decodeKey(key, 'base64url') ?? []) }
  )
}

function decodeKey(encoded: unknown, encoding: 'base64' | 'base64url'): Buffer | null {
  const key = typeof encoded === 'string' ? Buffer.from(encoded, encoding) : null
  return key?.length === KEY_BYTES ? key : null
}

function storeRing(ring: SyncKeyRing): void {
  const space = activeSpace()
  if (space === LOCAL_SPACE) throw new Error('not signed in')
  if (!desktop.keychain.isAvailable()) throw new Error('keychain unavailable')
  const text = JSON.stringify({
    current: ring.current.toString('base64url'),
    previous: ring.previous.map((key) => key.toString('base64url')),
  })
  const sealed = desktop.keychain.seal(text)
  const path = ringPath(space)
  // A file that can't be read now may contain the keys of older items, and may be readable again later.
  if (existsSync(path) && !loadRing()) copyFileSync(path, `${path}.bad-${Date.now()}`)
  writeFileAtomicSync(path, sealed, 0o600)
}
