// Changes files in a workspace's folder, for an undo or an adoption. Whatever is replaced or deleted is first copied into a record in
// the data folder. If Ombrel is killed on the way, the next start uses that record to put everything back.

import {
  chmodSync,
  existsSync,
  linkSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { flushSync } from '../../foundation/atomic-write.ts'
import { fittingStem } from '../../foundation/file-name.ts'
import { copyFile } from './copy-file.ts'
import { type Entry, entryInside, exactEntries, hashOf, isReadable, readable } from './entries.ts'
import { flushAll, isClosed, putInPlace, type Replacement, removeTraces } from './put-in-place.ts'
import { type Found, isSame, withHash } from './snapshot-diff.ts'
import { FINISHED, LEFT, TAKEN_BACK, UNFINISHED } from './unfinished.ts'

interface RecordedReplacement extends Replacement {
  /** What lay there when it was copied. */
  before: Found
  /** The hash of the wanted content. */
  hash?: string
}

/** What the files are replaced for. */
export type Purpose = 'undo' | 'redo' | 'adoption'

interface Replacing {
  purpose: Purpose
  root: string
  replacements: RecordedReplacement[]
  /** Folders in which the user may not write, with their permissions. They are opened for a moment to change what they hold. */
  closedFolders: [path: string, mode: number][]
}

/**
 * Returns the paths where that failed. `record` is the folder for the record, and doesn't exist yet. If an adoption has failed somewhere,
 * it stays unfinished, to be taken back: a folder with half of the changes would help nobody.
 */
export function replaceEntries(
  purpose: Purpose,
  root: string,
  replacements: Replacement[],
  record: string,
): string[] {
  mkdirSync(record, { recursive: true, mode: 0o700 })
  const recorded = recordCurrent(purpose, root, replacements, record)
  const failed = putInPlace(root, recorded, basename(record))
  if (purpose === 'adoption' && failed.length > 0) return failed
  renameSync(join(record, UNFINISHED), join(record, FINISHED))
  flushSync(record)
  return failed
}

/**
 * Copies all that is going to be replaced. Throws if that fails, so that nothing is replaced without a copy. When this returns, the
 * copies and their list are on the disk and survive a power cut.
 */
function recordCurrent(
  purpose: Purpose,
  root: string,
  replacements: Replacement[],
  record: string,
): RecordedReplacement[] {
  const entryNow = exactEntries(root, replacements)
  try {
    const recorded = replacements.map((replacement, index): RecordedReplacement => {
      const { path, source } = replacement
      const before = keepCurrent(join(root, path), entryNow(path), copyIn(record, index, path))
      return { ...replacement, before, hash: source && hashOf(source) }
    })
    // Several times as fast as if each were flushed before the next is copied.
    flushAll(
      recorded.flatMap(({ path, before }, index) =>
        before?.kind === 'file' ? copyIn(record, index, path) : [],
      ),
    )
    const closedFolders = closedParents(root, replacements)
    const replacing: Replacing = { purpose, root, replacements: recorded, closedFolders }
    const list = join(record, 'list.json')
    writeFileSync(list, JSON.stringify(replacing), { flush: true })
    renameSync(list, join(record, UNFINISHED))
    flushSync(record)
    return recorded
  } catch (error) {
    // The disk may be full.
    rmSync(record, { recursive: true, force: true })
    throw error
  }
}

/** The copies keep their names, since the user may have to look for one. */
function copyIn(record: string, index: number, path: string): string {
  return join(record, fittingStem(`${index} ${basename(path)}`, ''))
}

function closedParents(root: string, replacements: Replacement[]): [string, number][] {
  const parents = new Set(replacements.map(({ path }) => dirname(path)))
  return [...parents].flatMap((path): [string, number][] => {
    const folder = entryInside(root, path)
    return folder?.kind === 'folder' && isClosed(folder.mode) ? [[path, folder.mode]] : []
  })
}

function keepCurrent(place: string, current: Entry | null, copy: string): Found {
  if (current?.kind !== 'file') return current
  if (isReadable(place)) copyFile(place, copy, current.size)
  // A file that may not be read can still get a second name, and it is never written to.
  else linkSync(place, copy)
  return withHash(current, copy)
}

export interface TakenBack {
  purpose: Purpose
  root: string
  /** What the user has changed since, or what can't be restored. The copies stay in the record. */
  left: string[]
}

/** Returns what a finished replacement has replaced, with the copies, and what it has `left` there. */
export function replacedIn(record: string) {
  const { root, replacements } = JSON.parse(readFileSync(join(record, FINISHED), 'utf8')) as Replacing
  const entries = replacements.map(({ path, before, wanted, hash }, index) => ({
    path,
    before,
    source: before?.kind === 'file' ? copyIn(record, index, path) : undefined,
    left: wanted && { ...wanted, hash },
  }))
  return { root, entries }
}

export function recordTakenBack(record: string): void {
  renameSync(join(record, FINISHED), join(record, TAKEN_BACK))
}

/**
 * Puts everything back after a replacement that was interrupted. Returns null if this record is of a finished one, or if the folder
 * can't be reached now, for instance on a disk that isn't connected.
 */
export function takeBackInterrupted(record: string): TakenBack | null {
  const file = join(record, UNFINISHED)
  if (!existsSync(file)) return null
  const { purpose, root, replacements, closedFolders } = JSON.parse(readFileSync(file, 'utf8')) as Replacing
  if (!existsSync(root)) return null
  const mark = basename(record)
  const left: string[] = []
  const entryNow = exactEntries(root, replacements)
  const back = replacements.flatMap((replacement, index): Replacement[] => {
    const { path, before } = replacement
    removeTraces(root, path, mark)
    const current = entryNow(path)
    const now = current && withHash(current, join(root, path))
    if (isSame(now, before)) return []
    // A folder may have been made without having its permissions yet.
    if (now && now.kind !== 'folder' && !isWanted(now, replacement)) {
      left.push(path)
      return []
    }
    return [
      {
        path,
        now,
        wanted: before,
        keepsTime: true,
        source: before?.kind === 'file' ? readable(copyIn(record, index, path)) : undefined,
      },
    ]
  })
  const stuck = new Set(putInPlace(root, back, mark))
  // A full disk may only take the earlier versions once what has replaced them is gone.
  const again = back.filter(({ path }) => stuck.has(path)).map((one) => ({ ...one, makesRoom: true }))
  left.push(...putInPlace(root, again, mark))
  for (const [path, mode] of closedFolders) {
    if (entryInside(root, path)?.kind === 'folder') chmodSync(join(root, path), mode)
  }
  renameSync(file, join(record, left.length > 0 ? LEFT : TAKEN_BACK))
  return { purpose, root, left }
}

function isWanted(now: Found, { wanted, hash }: RecordedReplacement): boolean {
  return isSame(now, withModeOf(now, wanted && { ...wanted, hash }))
}

/** A disk that keeps no permissions, such as a memory stick, gives all files its own. */
export function withModeOf(now: Found, file: Found): Found {
  return now?.kind === 'file' && file?.kind === 'file' ? { ...file, mode: now.mode } : file
}
