// Puts files, links and folders in the place of others. The user may save something there at any moment, and keeps it.

import { createHash } from 'node:crypto'
import {
  chmodSync,
  linkSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readlinkSync,
  renameSync,
  rmdirSync,
  rmSync,
  symlinkSync,
  utimesSync,
} from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { flushSync } from '../../foundation/atomic-write.ts'
import { showLife } from '../../foundation/thread-calls.ts'
import { copyFile } from './copy-file.ts'
import { type Entry, entryInside, entryOf, exactEntries, isReachable } from './entries.ts'
import { type Found, isSame, withHash } from './snapshot-diff.ts'

export interface Replacement {
  path: string
  /** What is to be at the path. Null for nothing. */
  wanted: Entry | null
  /** The file whose content a wanted file gets. If absent, nobody has it, and the file can't be restored. */
  source?: string
  /** The file keeps its time of change. Otherwise it is new, so that build tools notice that it has another content. */
  keepsTime?: boolean
  /** What lies there is deleted before the file is written, since the disk may have no room for both. */
  makesRoom?: boolean
  /** What lay there when this was decided. Whatever the user has saved since isn't replaced. */
  now: Found
}

/**
 * Returns the paths where that failed. `mark` is in the names of files that lie there for a moment, so that `removeTraces` finds them after
 * an interruption.
 */
export function putInPlace(root: string, replacements: Replacement[], mark: string): string[] {
  const failed: string[] = []
  const entryNow = exactEntries(root, replacements)
  // Whatever lies in a folder comes after it in this order. On a disk that takes "Readme" and "README" for the same name, a file that
  // was renamed so would be lost if the deletion came after the restored one.
  const sorted = replacements.toSorted((one, other) => (one.path < other.path ? -1 : 1))
  for (const replacement of sorted.toReversed()) attempt(replacement, clearPlace)
  for (const replacement of sorted) attempt(replacement, fillPlace)
  // Otherwise, a power cut could bring back what was deleted.
  flushAll(replacements.map(({ path }) => join(root, dirname(path))))
  return [...new Set(failed)]

  function attempt(
    replacement: Replacement,
    step: (root: string, wanted: Replacement, current: Entry | null, mark: string) => void,
  ): void {
    try {
      step(root, replacement, entryNow(replacement.path), mark)
    } catch (error) {
      console.warn(`[workspaces] ${join(root, replacement.path)} can't be changed:`, error)
      failed.push(replacement.path)
    } finally {
      bringBackAside(root, replacement.path, mark)
    }
  }
}

/** Removes what lies at the path, unless something of the same kind is going to replace it. */
function clearPlace(root: string, replacement: Replacement, current: Entry | null, mark: string): void {
  const { path, wanted, source, makesRoom } = replacement
  if (!current || (wanted && !canBeMade(wanted, source))) return
  const isReplaceable = !makesRoom && wanted && (wanted.kind === 'folder') === (current.kind === 'folder')
  if (isReplaceable) return
  const place = join(root, path)
  inOpenFolder(dirname(place), () => {
    if (current.kind !== 'folder') rmSync(setAside(root, replacement, mark))
    else if (readdirSync(place).length === 0) rmdirSync(place)
    // What is still in there was made by somebody else.
    else if (wanted) throw new Error('the folder is not empty')
  })
}

function canBeMade(wanted: Entry, source: string | undefined): boolean {
  return wanted.kind === 'file' ? source !== undefined : wanted.kind !== 'other'
}

function fillPlace(root: string, replacement: Replacement, exact: Entry | null, mark: string): void {
  const { path, wanted, source, keepsTime } = replacement
  if (!wanted) return
  if (!canBeMade(wanted, source)) throw new Error('there is no copy of it')
  makeParents(root, path)
  if (!isReachable(root, path)) throw new Error('a link stands in the place of a folder')
  const place = join(root, path)
  const current = entryInside(root, path)
  if (wanted.kind === 'folder') {
    if (current && current.kind !== 'folder') throw new Error('something else lies there')
    if (!current) inOpenFolder(dirname(place), () => mkdirSync(place))
    chmodSync(place, wanted.mode)
    return
  }
  if (current && !exact) throw new Error('a file with a similar name lies there')
  if (current?.kind === 'folder') throw new Error('a folder lies there')
  const temporary = join(dirname(place), temporaryName(mark))
  inOpenFolder(dirname(place), () => {
    rmSync(temporary, { force: true })
    try {
      if (wanted.kind === 'link') symlinkSync(wanted.target, temporary)
      else if (wanted.kind === 'file') {
        copyFile(source!, temporary, wanted.size)
        flushSync(temporary)
        if (keepsTime) utimesSync(temporary, wanted.mtimeMs / 1000, wanted.mtimeMs / 1000)
        chmodSync(temporary, wanted.mode)
      }
      if (current) setAside(root, replacement, mark)
      moveTo(place, temporary)
    } finally {
      rmSync(temporary, { force: true })
    }
  })
}

const temporaryName = (mark: string) => `.ombrel-${mark}`

/** Where a file lies for a moment, in its own folder, while another takes its place. */
function placeAside(root: string, path: string, mark: string): string {
  const name = createHash('sha1').update(path).digest('hex').slice(0, 12)
  return join(root, dirname(path), `${temporaryName(mark)}-${name}`)
}

/**
 * Moves what is going to be replaced out of the way, and returns its path there. The user may save a file at any moment, so it is compared
 * with what is known once nobody can reach it any more. If it is newer, `bringBackAside` brings it back.
 */
function setAside(root: string, { path, now }: Replacement, mark: string): string {
  const place = join(root, path)
  const aside = placeAside(root, path, mark)
  const stats = lstatSync(place)
  if (isSame(withHash(entryOf(place, stats), place), now)) {
    renameSync(place, aside)
    // Not its number: some network drives give a file another one with each name.
    const { size, mtimeMs } = lstatSync(aside)
    if (size === stats.size && mtimeMs === stats.mtimeMs) return aside
  }
  throw new Error('somebody has just changed it')
}

/** Brings back what an interruption has left aside, and removes what was only half written. */
export function removeTraces(root: string, path: string, mark: string): void {
  if (isReachable(root, path)) rmSync(join(root, dirname(path), temporaryName(mark)), { force: true })
  bringBackAside(root, path, mark)
}

/** Brings back what lies aside, unless something lies in its place. It may be newer than its copy in the record. */
function bringBackAside(root: string, path: string, mark: string): void {
  const aside = placeAside(root, path, mark)
  if (!entryInside(root, relative(root, aside))) return
  inOpenFolder(dirname(aside), () => {
    if (entryInside(root, path)) rmSync(aside)
    else moveTo(join(root, path), aside)
  })
}

/**
 * Moves a file or a link to a place where nothing lies. Throws if somebody has just saved something there, which a renaming would
 * replace.
 */
function moveTo(place: string, from: string): void {
  if (lstatSync(from).isSymbolicLink()) symlinkSync(readlinkSync(from), place)
  else {
    try {
      linkSync(from, place)
    } catch (error) {
      // Some disks have no second names for files.
      if (lstatSync(place, { throwIfNoEntry: false })) throw error
      renameSync(from, place)
    }
  }
  rmSync(from, { force: true })
}

function makeParents(root: string, path: string): void {
  const parent = dirname(path)
  if (parent === '.' || entryInside(root, parent)) return
  makeParents(root, parent)
  if (isReachable(root, parent))
    inOpenFolder(dirname(join(root, parent)), () => mkdirSync(join(root, parent)))
}

/** Changes a folder in which the user may not write, and closes it again. */
function inOpenFolder(folder: string, change: () => void): void {
  const mode = lstatSync(folder).mode & 0o777
  if (isClosed(mode)) chmodSync(folder, mode | WRITABLE)
  try {
    change()
  } finally {
    if (isClosed(mode)) chmodSync(folder, mode)
  }
}

const WRITABLE = 0o300
export const isClosed = (mode: number) => (mode & WRITABLE) !== WRITABLE

/** Some disks need 20 ms for each, so that thousands take minutes. */
export function flushAll(paths: string[]): void {
  for (const path of new Set(paths)) {
    showLife()
    flushSync(path)
  }
}
