// Changes files in a workspace's folder, for an undo or an adoption. Whatever is replaced or deleted is first copied into a record in
// the data folder. If Ombrel is killed on the way, the next start uses that record to put everything back.

import { createHash } from 'node:crypto'
import {
  chmodSync,
  existsSync,
  linkSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmdirSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { basename, dirname, join, relative } from 'node:path'
import { flushSync } from '../../foundation/atomic-write.ts'
import { fittingStem } from '../../foundation/file-name.ts'
import { showLife } from '../../foundation/thread-calls.ts'
import { copyFile } from './copy-file.ts'
import {
  type Entry,
  entryInside,
  entryOf,
  exactEntries,
  hashOf,
  isReachable,
  isReadable,
  readable,
} from './entries.ts'
import { type Found, isSameLinkOrFolder, withHash } from './snapshot-diff.ts'
import { FINISHED, LEFT, TAKEN_BACK, UNFINISHED } from './unfinished.ts'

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
  const failed = apply(root, recorded, basename(record))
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

/** Some disks need 20 ms for each, so that thousands take minutes. */
function flushAll(paths: string[]): void {
  for (const path of new Set(paths)) {
    showLife()
    flushSync(path)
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

function apply(root: string, replacements: Replacement[], mark: string): string[] {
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

/** Brings back what lies aside, unless something lies in its place. It may be newer than its copy in the record. */
function bringBackAside(root: string, path: string, mark: string): void {
  const aside = placeAside(root, path, mark)
  if (!entryInside(root, relative(root, aside))) return
  inOpenFolder(dirname(aside), () => {
    if (entryInside(root, path)) rmSync(aside)
    else moveTo(join(root, path), aside)
  })
}

/** Moves a file or a link to a place where nothing lies. Throws if somebody has just saved something there, which a renaming would replace. */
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
const isClosed = (mode: number) => (mode & WRITABLE) !== WRITABLE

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
    if (isReachable(root, path)) rmSync(join(root, dirname(path), temporaryName(mark)), { force: true })
    bringBackAside(root, path, mark)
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
  const stuck = new Set(apply(root, back, mark))
  // A full disk may only take the earlier versions once what has replaced them is gone.
  const again = back.filter(({ path }) => stuck.has(path)).map((one) => ({ ...one, makesRoom: true }))
  left.push(...apply(root, again, mark))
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

export function isSame(one: Found, other: Found): boolean {
  if (!one || !other) return one === other
  if (one.kind !== 'file' || other.kind !== 'file') return isSameLinkOrFolder(one, other)
  // A file without a hash can't be read.
  const isSameTime = Math.abs(one.mtimeMs - other.mtimeMs) < 1
  const hasSameContent = one.hash === other.hash && (one.hash !== undefined || isSameTime)
  return hasSameContent && one.size === other.size && one.mode === other.mode
}
