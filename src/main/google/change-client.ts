// Changes between Ombrel's client and the user's own. The one that isn't in use keeps its sign-in, so that nothing is lost by
// trying the other. A file tells how far a change has come, so that the next start can finish it if Ombrel was ended meanwhile.

import { existsSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { record } from '../../shared/untrusted.ts'
import { writeJsonAtomicSync } from '../foundation/atomic-write.ts'
import { readJson } from '../foundation/read-text.ts'
import { bundledClientFolder, ownClientFolder, readClient } from './client-file.ts'
import { gwsConfigDir, makePrivateFolder, readMeta, writeMeta } from './google-account.ts'

interface Change {
  wanted: 'own' | 'bundled'
  /** Whether the client that was in use is completely in its own folder. */
  isAside: boolean
}

const CHANGE = 'change.json'
/** These files belong to no client. */
const SHARED = ['setup-progress.json', CHANGE]

const changePath = () => join(gwsConfigDir(), CHANGE)
const saveChange = (change: Change) => writeJsonAtomicSync(changePath(), change, 0o600)

/** Brings the user's client into use. Returns false when there is none. */
export function takeOwnClient(): boolean {
  return take('own')
}

/** Brings Ombrel's client into use, with its earlier sign-in. Returns false when it isn't in its folder. */
export function takeBundledClient(): boolean {
  return take('bundled')
}

function take(wanted: Change['wanted']): boolean {
  finishChange()
  const { comes, goes } = foldersOf(wanted)
  if (!readClient(comes)) return false
  rmSync(goes, { recursive: true, force: true })
  saveChange({ wanted, isAside: false })
  finishChange()
  return true
}

/** Finishes a change that has begun. Each step can be repeated. */
export function finishChange(): void {
  const { wanted, isAside } = record(readJson(changePath()))
  if (wanted !== 'own' && wanted !== 'bundled') return
  const { comes, goes } = foldersOf(wanted)
  if (isAside !== true) {
    moveFiles(gwsConfigDir(), goes)
    saveChange({ wanted, isAside: true })
  }
  if (existsSync(comes)) moveFiles(comes, gwsConfigDir())
  rmSync(comes, { recursive: true, force: true })
  // What was remembered about the sign-in has moved with it, and may name the former choice.
  writeMeta({ ...readMeta(), clientSource: wanted })
  rmSync(changePath())
}

function foldersOf(wanted: Change['wanted']): { comes: string; goes: string } {
  const [own, bundled] = [ownClientFolder(), bundledClientFolder()]
  return wanted === 'own' ? { comes: own, goes: bundled } : { comes: bundled, goes: own }
}

/** Moves all files, since the tool may keep the key to a sign-in in a file of its own. */
function moveFiles(from: string, to: string): void {
  makePrivateFolder(to)
  for (const entry of readdirSync(from, { withFileTypes: true })) {
    if (entry.isFile() && !SHARED.includes(entry.name))
      renameSync(join(from, entry.name), join(to, entry.name))
  }
}
