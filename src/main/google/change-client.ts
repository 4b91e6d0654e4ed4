// Changes between Ombrel's client and the user's own. The one that isn't in use keeps its sign-in, so that nothing is lost by
// trying the other.

import { mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { bundledClientFolder, ownClientFolder, readClient } from './client-file.ts'
import { gwsConfigDir } from './google-account.ts'

/** The progress of the set-up belongs to no client. */
const SHARED = 'setup-progress.json'

/** Brings the user's client into use. Returns false when there is none. */
export function takeOwnClient(): boolean {
  return exchange(ownClientFolder(), bundledClientFolder())
}

/** Brings Ombrel's client into use, with its earlier sign-in. Returns false when it hasn't been used before. */
export function takeBundledClient(): boolean {
  return exchange(bundledClientFolder(), ownClientFolder())
}

/** Puts the client that is in use into a folder. */
export function putAside(folder: string): void {
  rmSync(folder, { recursive: true, force: true })
  moveFiles(gwsConfigDir(), folder)
}

function exchange(wanted: string, former: string): boolean {
  if (!readClient(wanted)) return false
  putAside(former)
  moveFiles(wanted, gwsConfigDir())
  rmSync(wanted, { recursive: true, force: true })
  return true
}

/** Moves all files, since the tool may keep the key to a sign-in in a file of its own. */
function moveFiles(from: string, to: string): void {
  mkdirSync(to, { recursive: true, mode: 0o700 })
  for (const entry of readdirSync(from, { withFileTypes: true })) {
    if (entry.isFile() && entry.name !== SHARED) renameSync(join(from, entry.name), join(to, entry.name))
  }
}
