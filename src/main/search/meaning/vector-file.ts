// The file with the vectors of all pages. They can be made again, if only in hours: a file that can't be read, or whose
// vectors another model has made, begins anew.

import { closeSync, existsSync, fsyncSync, openSync, renameSync } from 'node:fs'
import { DatabaseSync } from 'node:sqlite'
import { errMsg } from '../../../shared/text.ts'
import { record } from '../../../shared/untrusted.ts'
import { type EarlierVersions, earlierPages } from './earlier-vectors.ts'
import { removeLogs, removeVectorFile } from './remove-vector-file.ts'
import { type StoredVectors, storedVectors } from './stored-vectors.ts'

export interface VectorFile {
  path: string
  /** The numbers of one vector. */
  dims: number
  /** Who made the vectors, and in which form they lie in the file. */
  version: number
  earlierVersions: EarlierVersions
}

export interface OpenVectorFile {
  vectors: StoredVectors
  /** What was wrong with the file that had to begin anew. */
  damage: string | null
  remove(): void
}

export function openVectorFile(file: VectorFile): OpenVectorFile {
  try {
    return { ...open(file), damage: null }
  } catch (error) {
    if (!isDamaged(error)) throw error
    removeVectorFile(file.path)
    return { ...open(file), damage: errMsg(error) }
  }
}

const SQLITE_CORRUPT = 11
const SQLITE_NOTADB = 26

export function isDamaged(error: unknown): boolean {
  return [SQLITE_CORRUPT, SQLITE_NOTADB].includes(Number(record(error).errcode))
}

function open(file: VectorFile): Omit<OpenVectorFile, 'damage'> {
  const { path, dims, version, earlierVersions } = file
  const found = existsSync(path) ? versionOf(path) : version
  if (Object.values(earlierVersions).includes(found)) carryOver(file, found === earlierVersions.inExtension)
  else if (found !== version) removeVectorFile(path)
  const db = openDatabase(path)
  try {
    db.exec(`pragma journal_mode = wal; pragma synchronous = normal; pragma user_version = ${version}`)
    return {
      vectors: storedVectors(db, dims),
      remove() {
        // A database takes its logs away when it is closed: later, these would be those of the next one.
        db.close()
        removeVectorFile(path)
      },
    }
  } catch (error) {
    db.close()
    throw error
  }
}

/** The thread that had the file before may still be ending. */
function openDatabase(path: string): DatabaseSync {
  return new DatabaseSync(path, { timeout: 5000 })
}

function versionOf(path: string): number {
  const db = openDatabase(path)
  try {
    return db.prepare('pragma user_version').get()!.user_version as number
  } finally {
    db.close()
  }
}

/** The new file takes the place of the earlier one in a single step, once it is whole and on the disk. */
function carryOver(file: VectorFile, isInExtension: boolean): void {
  const unfinished = `${file.path}.new`
  removeVectorFile(unfinished)
  try {
    copyVectors(file, unfinished, isInExtension)
    const written = openSync(unfinished, 'r+')
    fsyncSync(written)
    closeSync(written)
    removeLogs(file.path)
    renameSync(unfinished, file.path)
  } finally {
    // Half a copy would fill a disk that is full already.
    removeVectorFile(unfinished)
  }
}

function copyVectors({ path, dims, version }: VectorFile, target: string, isInExtension: boolean): void {
  const earlier = openDatabase(path)
  const db = openDatabase(target)
  try {
    db.exec(`pragma journal_mode = memory; pragma synchronous = off; pragma user_version = ${version}`)
    const { replacePage } = storedVectors(db, dims)
    for (const { page, chunks, vectors } of earlierPages(earlier, isInExtension, dims)) {
      replacePage(page, chunks, vectors)
    }
  } finally {
    db.close()
    earlier.close()
  }
}
