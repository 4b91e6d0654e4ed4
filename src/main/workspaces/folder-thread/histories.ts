// The folders in which version control keeps the history of a project. Each command changes them, so an undo leaves them alone. Only if
// an agent has deleted such a folder, or has begun a new history in its place, it is a change that can be undone.

import { lstatSync } from 'node:fs'
import { basename, join } from 'node:path'

/** By their paths, with the numbers by which the disk knows them. */
export type Histories = Map<string, number>

const NAMES = new Set(['.git', '.hg', '.svn'])

/** Returns the number by which the disk knows a folder of history, or null if none lies there. */
export function historyNumber(root: string, path: string): number | null {
  if (!NAMES.has(basename(path))) return null
  const stats = lstatSync(join(root, path), { throwIfNoEntry: false })
  return stats?.isDirectory() ? stats.ino : null
}

/** Returns the history to which a path belongs, or undefined if it belongs to none. */
export function historyOf(histories: Histories, path: string): string | undefined {
  for (const history of histories.keys()) {
    if (path === history || path.startsWith(`${history}/`)) return history
  }
  return undefined
}

/** Returns the histories that are gone. With `isLongAgo`, a disk may have got new numbers, so another number means nothing. */
export function lostHistories(root: string, histories: Histories, isLongAgo: boolean): Set<string> {
  const lost = [...histories].filter(([path, number]) => {
    const now = historyNumber(root, path)
    return now === null || (now !== number && !isLongAgo)
  })
  return new Set(lost.map(([path]) => path))
}
