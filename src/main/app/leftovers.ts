// A crash in the middle of a write leaves an unfinished file behind, which may contain tokens. Such leftovers are
// removed after a day.

import { lstatSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { dataPath } from '../foundation/data-folder.ts'
import { givingWay } from '../foundation/give-way.ts'
import { entriesOf } from '../foundation/read-folder.ts'

const KEPT_MS = 24 * 60 * 60 * 1000

/** The names of the temporary files of `foundation/atomic-write.ts`. */
const UNFINISHED = /\.tmp-\d+-\d+-[a-z\d]{0,6}$/
/**
 * The names of what was being replaced: programs (`foundation/atomic-copy.ts`) and links to an account's folders. Users may name a
 * folder "plans.old-2025" themselves, so these names count only in the folders below.
 */
const REPLACED = /\.(?:tmp|old|link)-\d+$/
const REPLACED_IN = ['.', 'bin', 'python-rt']

/**
 * Removes the leftovers from the data folder. Links are not followed, since what the user keeps elsewhere is not
 * Ombrel's.
 */
export async function sweepLeftovers(): Promise<void> {
  for (const folder of REPLACED_IN) sweep(dataPath(folder), REPLACED)
  const giveWay = givingWay()
  const folders = [dataPath()]
  for (let folder = folders.pop(); folder; folder = folders.pop()) {
    const inside = sweep(folder, UNFINISHED)
    // Only the accounts' data is searched at every depth. Programs, models and caches have many folders, which other
    // software writes.
    if (folder === dataPath() || folder.startsWith(dataPath('users'))) folders.push(...inside)
    await giveWay()
  }
}

/** Removes the old leftovers from one folder, and returns the folders in it. */
function sweep(folder: string, leftover: RegExp): string[] {
  const folders: string[] = []
  for (const entry of entriesOf(folder)) {
    const path = join(folder, entry.name)
    if (leftover.test(entry.name)) removeIfOld(path)
    else if (entry.isDirectory()) folders.push(path)
  }
  return folders
}

function removeIfOld(path: string): void {
  try {
    // The time of the last rename counts, not that of the last write: what was moved aside may have been written long
    // ago.
    if (Date.now() - lstatSync(path).ctimeMs < KEPT_MS) return
    rmSync(path, { recursive: true, force: true })
    console.log(`[files] removed what an interrupted write left: ${path}`)
  } catch (error) {
    console.warn(`[files] ${path} is left over and can't be removed:`, error)
  }
}
