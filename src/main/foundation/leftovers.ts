// A crash in the middle of a write leaves the unfinished file behind, and some hold tokens. They go after a day.

import { lstatSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { dataPath } from './data-folder.ts'
import { givingWay } from './give-way.ts'
import { entriesOf } from './read-folder.ts'

const KEPT_MS = 24 * 60 * 60 * 1000

/** A file that `atomic-write.ts` was writing. */
const UNFINISHED = /\.tmp-\d+-\d+-[a-z\d]{0,6}$/
/**
 * What was being replaced: programs by `atomic-copy.ts`, the links to an account's folders, and the tool servers of
 * Claude Code by earlier versions. A user may well name a folder "plans.old-2025", so these count only where they arise.
 */
const REPLACED = /\.(?:tmp|old|link)-\d+$|^claude-mcp\.json\.\d+$/
const REPLACED_IN = ['.', 'bin', 'python-rt', 'cache']

/** Looks through the data folder and never follows a link: what the user keeps elsewhere is theirs. */
export async function sweepLeftovers(): Promise<void> {
  for (const folder of REPLACED_IN) sweep(dataPath(folder), REPLACED)
  const giveWay = givingWay()
  const folders = [dataPath()]
  for (let folder = folders.pop(); folder; folder = folders.pop()) {
    const inside = sweep(folder, UNFINISHED)
    // Programs, models and caches lie deep and are written by others; the accounts' data is ours.
    if (folder === dataPath() || folder.startsWith(dataPath('users'))) folders.push(...inside)
    await giveWay()
  }
}

/** Answers the folders that are left. */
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
    // Not when it was written: what is put aside has been written long before.
    if (Date.now() - lstatSync(path).ctimeMs < KEPT_MS) return
    rmSync(path, { recursive: true, force: true })
    console.log(`[files] removed what an interrupted write left: ${path}`)
  } catch (error) {
    console.warn(`[files] ${path} is left over and can't be removed:`, error)
  }
}
