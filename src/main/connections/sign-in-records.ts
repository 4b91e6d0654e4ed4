// What Ombrel keeps of a sign-in to a tool server: how it is registered there, and its tokens. All of it is sealed.

import type { OAuthDiscoveryState } from '@modelcontextprotocol/sdk/client/auth.js'
import type { OAuthClientInformationMixed, OAuthTokens } from '@modelcontextprotocol/sdk/shared/auth.js'
import { isRecord, onlyText, parsedJson } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { rereadChanged } from '../foundation/reread-changed.ts'
import { stateFile } from '../foundation/state-file.ts'
import { seal, unseal } from './sealed-text.ts'

export interface McpAuthRecord {
  /** The address of the server. The record isn't used for any other. */
  url: string
  client?: OAuthClientInformationMixed
  tokens?: OAuthTokens
  /** Proves that whoever brings back the code has begun the sign-in. */
  verifier?: string
  discovery?: OAuthDiscoveryState
  /** The server no longer accepts what was saved, so the user has to sign in again. */
  lapsed?: boolean
}

const path = () => dataPath('bot', 'mcp-auth.json')
const file = stateFile(path, (stored) => ({ ...stored }), 0o600)
/** Every request to a server needs its token, so the file is only read again when it has changed. */
const sealedRecords = rereadChanged(file.read)

export function recordOf(id: string, url: string): McpAuthRecord {
  const stored = sealedRecords(path()) ?? {}
  const saved = Object.hasOwn(stored, id) ? parsedJson(unseal(stored[id]) ?? '') : null
  return isRecord(saved) && saved.url === url ? (saved as unknown as McpAuthRecord) : { url }
}

export function putRecord(id: string, record: McpAuthRecord): void {
  file.change((stored) => {
    stored[id] = seal(JSON.stringify(record))
  })
}

/** Returns a function that puts back what is stored for a server now, even if it can't be read here. */
export function recordRestorer(id: string): () => void {
  const before = file.read()[id]
  return () => {
    if (before === undefined) return clearAuth(id)
    file.change((stored) => {
      stored[id] = before
    })
  }
}

/** How often the record of a server was deleted since the start. */
const deletions = new Map<string, number>()

/**
 * Returns a function that changes the record of a server, for as long as nobody deletes it. Otherwise, tokens that a
 * server sends late would sign the user in again after they have signed out.
 */
export function recordChanger(id: string, url: string): (change: (record: McpAuthRecord) => void) => void {
  const before = deletions.get(id)
  return (change) => {
    if (deletions.get(id) !== before) return
    const record = recordOf(id, url)
    change(record)
    putRecord(id, record)
  }
}

export function clearAuth(id: string): void {
  deletions.set(id, (deletions.get(id) ?? 0) + 1)
  if (!Object.hasOwn(file.read(), id)) return
  file.change((stored) => {
    delete stored[id]
  })
}

export function hasTokens(id: string, url: string): boolean {
  return Boolean(recordOf(id, url).tokens?.access_token)
}

export function signInLapsed(id: string, url: string): boolean {
  const { lapsed, tokens } = recordOf(id, url)
  return lapsed === true && !tokens?.access_token
}

export function savedSecrets(id: string, url: string): string[] {
  const { tokens, client } = recordOf(id, url)
  return [tokens?.access_token, tokens?.refresh_token, client?.client_secret].flatMap(
    (secret) => onlyText(secret) || [],
  )
}
