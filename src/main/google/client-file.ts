// The OAuth client with which the Google tool signs in: Ombrel's own ("bundled"), or one that the user has created ("own"). The
// tool reads it from a file in its folder, and stores the sign-in beside it.

import { existsSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { GoogleStatus } from '../../shared/contract/google.ts'
import { isRecord, record, text } from '../../shared/untrusted.ts'
import { writeJsonAtomicSync } from '../foundation/atomic-write.ts'
import { findHelperProgram } from '../foundation/helper-program.ts'
import { readJson } from '../foundation/read-text.ts'
import { gwsConfigDir, makePrivateFolder, readMeta } from './google-account.ts'

/** A client as Google describes it. Further fields are kept as they are. */
export interface GoogleClient extends Record<string, unknown> {
  client_id: string
  client_secret: string
}

const SIGN_IN = 'credentials.enc'
const TOKEN_CACHE = 'token_cache.json'
/** The files in which the tool stores a sign-in. */
export const TOKEN_FILES = [TOKEN_CACHE, SIGN_IN]

const CLIENT_ID = /\.apps\.googleusercontent\.com$/

export function isClient(value: unknown): value is GoogleClient {
  const { client_id, client_secret } = record(value)
  return typeof client_id === 'string' && CLIENT_ID.test(client_id) && typeof client_secret === 'string'
}

const clientPath = (folder: string) => join(folder, 'client_secret.json')

/** Returns null when there is no client in the folder, or an unreadable one. */
export function readClient(folder = gwsConfigDir()): Record<string, unknown> | null {
  return clientIn(clientPath(folder))
}

export function saveClient(client: GoogleClient, folder = gwsConfigDir()): void {
  makePrivateFolder(folder)
  writeJsonAtomicSync(clientPath(folder), { installed: client }, 0o600)
}

/** Deletes the client that is in use. */
export function deleteClient(): void {
  rmSync(clientPath(gwsConfigDir()), { force: true })
}

/** Returns the client in a file as Google provides it. */
export function clientIn(path: string): Record<string, unknown> | null {
  const { installed } = record(readJson(path))
  return isRecord(installed) ? installed : null
}

/** Returns the client that belongs to this build; null when it has none. */
export function readBundledClient(): GoogleClient | null {
  const client = clientIn(findHelperProgram('google/client.json') ?? '')
  // Without a project, Google counts the requests for the project that the client belongs to.
  return isClient(client) ? { ...client, project_id: '' } : null
}

export function bundledClientAvailable(): boolean {
  return readBundledClient() !== null
}

/** Returns the number of the Google project that Ombrel's client belongs to. */
export function bundledProjectNumber(): string | null {
  return /^(\d+)-/.exec(readBundledClient()?.client_id ?? '')?.[1] ?? null
}

let isRepaired = false

/** Returns whether there is a client. A damaged one doesn't count, so that the user is asked for it again. */
export function hasClientSecret(): boolean {
  if (!isRepaired) repairClientSecret()
  isRepaired = true
  return readClient() !== null
}

/** Earlier versions stored clients with a project that Google doesn't let the user's requests count for, or with none. */
function repairClientSecret(): void {
  const client = readClient()
  if (!client) return
  const reason =
    typeof client.project_id !== 'string'
      ? 'project_id added'
      : client.project_id && secretIsBundled()
        ? 'quota project removed'
        : ''
  if (!reason) return
  try {
    saveClient({ ...(client as GoogleClient), project_id: '' })
    console.log(`[gws] client_secret.json repaired: ${reason}`)
  } catch {
    // The file is left as it is. The next start tries again.
  }
}

/** Returns whether somebody has signed in with the client in the folder. */
export function hasToken(folder = gwsConfigDir()): boolean {
  return TOKEN_FILES.some((name) => existsSync(join(folder, name)))
}

/** Returns when the sign-in in the folder was stored, in milliseconds since 1970; 0 when there is none. */
export function signInStoredAt(folder: string): number {
  return statSync(join(folder, SIGN_IN), { throwIfNoEntry: false })?.mtimeMs ?? 0
}

/** Has the tool get new access tokens. It would use those of the former account for up to an hour. */
export function forgetAccessTokens(folder: string): void {
  rmSync(join(folder, TOKEN_CACHE), { force: true })
}

/** Returns whether Ombrel's own client is in use. */
export function secretIsBundled(): boolean {
  const id = readBundledClient()?.client_id
  return id !== undefined && readClient()?.client_id === id
}

export function ownClientChosen(): boolean {
  return readMeta().clientSource === 'own'
}

/** Returns whether the former client is still in use, because the user hasn't signed in with the one that they have chosen. */
export function isSwitchPending(): boolean {
  return ownClientChosen() ? secretIsBundled() : clientWaits()
}

export function clientSource(): GoogleStatus['clientSource'] {
  return hasClientSecret() ? (readMeta().clientSource ?? 'own') : 'none'
}

/** Returns the Google project of the user's own client; null for Ombrel's client. */
export function clientProjectId(): string | null {
  const id = text(readClient(clientFolder())?.project_id)
  return /^[a-z][a-z\d-]{4,29}$/.test(id) && id !== 'ombrel' ? id : null
}

/**
 * The folder for the user's client while Ombrel's is in use. The client has a sign-in there if the user has gone back to Ombrel's, and
 * none if they still have to sign in with it.
 */
export const ownClientFolder = () => join(gwsConfigDir(), 'own')
/** The folder for Ombrel's client while the user's own is in use, with or without a sign-in. */
export const bundledClientFolder = () => join(gwsConfigDir(), 'bundled')

/** Returns whether the client that the user has chosen is there, but waits for its sign-in while the other one is in use. */
export function clientWaits(): boolean {
  const { clientSource } = readMeta()
  if (clientSource === 'own') return secretIsBundled() && readClient(ownClientFolder()) !== null
  return clientSource === 'bundled' && !secretIsBundled() && readClient(bundledClientFolder()) !== null
}

/** Returns the folder of the client with which the next sign-in is done. */
export function clientFolder(): string {
  if (!clientWaits()) return gwsConfigDir()
  return ownClientChosen() ? ownClientFolder() : bundledClientFolder()
}

/** Returns whose client the next sign-in is done with. Until the user's own is there, Ombrel's can be used to sign in again. */
export function nextClient(): 'bundled' | 'own' {
  const isBundled = clientWaits() ? !ownClientChosen() : secretIsBundled() || clientSource() === 'bundled'
  return isBundled ? 'bundled' : 'own'
}
