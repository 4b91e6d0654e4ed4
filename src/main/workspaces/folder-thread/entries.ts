// What lies at a path of a workspace. Links are never followed below the workspace's own folder: what they lead to isn't part of
// it, and nothing outside may be touched.

import { createHash } from 'node:crypto'
import {
  accessSync,
  chmodSync,
  closeSync,
  constants,
  existsSync,
  lstatSync,
  openSync,
  readlinkSync,
  readSync,
  realpathSync,
  type Stats,
} from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { likeName } from '../../foundation/file-name.ts'
import { entriesOf } from '../../foundation/read-folder.ts'
import { showLife } from '../../foundation/thread-calls.ts'

export interface FileEntry {
  kind: 'file'
  size: number
  mtimeMs: number
  ctimeMs: number
  mode: number
}

/** `other` is a socket or a pipe, which can't be copied. */
export type Entry =
  FileEntry | { kind: 'link'; target: string } | { kind: 'folder'; mode: number } | { kind: 'other' }

/** Returns what lies at an absolute path, or null if nothing does. */
function entryAt(path: string): Entry | null {
  const stats = lstatSync(path, { throwIfNoEntry: false })
  return stats ? entryOf(path, stats) : null
}

export function entryOf(path: string, stats: Stats): Entry {
  if (stats.isFile()) return fileEntry(stats)
  if (stats.isDirectory()) return { kind: 'folder', mode: stats.mode & 0o777 }
  if (stats.isSymbolicLink()) return { kind: 'link', target: readlinkSync(path) }
  return { kind: 'other' }
}

export function fileEntry({ size, mtimeMs, ctimeMs, mode }: Stats): FileEntry {
  return { kind: 'file', size, mtimeMs, ctimeMs, mode: mode & 0o777 }
}

/** Returns what lies at a path below `root`. Null also means that a link or a file stands in the place of a parent folder. */
export function entryInside(root: string, path: string): Entry | null {
  return isReachable(root, path) ? entryAt(join(root, path)) : null
}

/** Whether all folders between `root` and a path below it are real ones. */
export function isReachable(root: string, path: string): boolean {
  const parent = dirname(path)
  if (parent === '.') return true
  return (
    isReachable(root, parent) &&
    lstatSync(join(root, parent), { throwIfNoEntry: false })?.isDirectory() === true
  )
}

/** Whether a path has exactly this name on the disk, and all its folders too. */
function isNamedSo(root: string, path: string): boolean {
  const place = join(root, path)
  try {
    // On a Mac, this returns the name that the disk has. Listing the folder for each of many files would take far too long.
    if (!lstatSync(place).isSymbolicLink()) return realpathSync.native(place) === place
  } catch {
    return false
  }
  return (
    isNamedSo(root, dirname(path)) && entriesOf(dirname(place)).some(({ name }) => name === basename(path))
  )
}

/**
 * Returns a function that tells what lies at one of the paths under exactly this name. After a renaming from "Readme" to "README", the
 * disk of a Mac also finds the file by its old name.
 */
export function exactEntries(root: string, paths: { path: string }[]): (path: string) => Entry | null {
  const names = Map.groupBy(paths, ({ path }) => likeName(path))
  const named = existsSync(root) ? realpathSync.native(root) : root
  return (path) => {
    const isOnlyLike = (names.get(likeName(path))?.length ?? 0) > 1 && !isNamedSo(named, path)
    return isOnlyLike ? null : entryInside(root, path)
  }
}

const CHUNK_BYTES = 1024 * 1024

export function hashOf(path: string): string {
  const hash = createHash('sha1')
  const chunk = Buffer.allocUnsafe(CHUNK_BYTES)
  const file = openSync(path, 'r')
  try {
    for (let read = readSync(file, chunk); read > 0; read = readSync(file, chunk)) {
      showLife()
      hash.update(chunk.subarray(0, read))
    }
  } finally {
    closeSync(file)
  }
  return hash.digest('hex')
}

export function isReadable(path: string): boolean {
  try {
    accessSync(path, constants.R_OK)
    return true
  } catch {
    return false
  }
}

/** Opens a copy that belongs to Ombrel for reading, and returns its path. The original may have been closed even to its owner. */
export function readable(copy: string): string {
  if (!isReadable(copy)) chmodSync(copy, 0o600)
  return copy
}
