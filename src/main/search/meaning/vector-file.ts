// Opens the file with the vectors of all pages. A file that is damaged, or that has the vectors of another model, is replaced
// by an empty one. Its vectors are then made again, which can take hours.

import { closeSync, existsSync, fsyncSync, openSync, renameSync } from 'node:fs'
import { DatabaseSync } from 'node:sqlite'
import { errMsg } from '../../../shared/text.ts'
import { record } from '../../../shared/untrusted.ts'
import { showLife } from '../../foundation/thread-calls.ts'
import { type EarlierVersions, earlierPages } from './earlier-vectors.ts'
import { removeLogs, removeVectorFile } from './remove-vector-file.ts'
import { DamagedVectors, type StoredVectors, storedVectors } from './stored-vectors.ts'

export interface VectorFile {
  path: string
  /** How many numbers a vector has. */
  dims: number
  /** Stands for the model that has made the vectors, and for the form of the file. */
  version: number
  earlierVersions: EarlierVersions
}

export interface OpenVectorFile {
  vectors: StoredVectors
  /** What was wrong with a damaged file that was replaced, or null. */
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
  const isUnreadable = [SQLITE_CORRUPT, SQLITE_NOTADB].includes(Number(record(error).errcode))
  return isUnreadable || error instanceof DamagedVectors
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
        // Must be closed first: a database removes its log files when it is closed, and these could already belong to the next
        // one.
        db.close()
        removeVectorFile(path)
      },
    }
  } catch (error) {
    db.close()
    throw error
  }
}

/** Waits up to five seconds, since an earlier thread may still be closing the file. */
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

/**
 * Copies the vectors of an earlier version into a new file. Replaces the earlier file only when the new one is complete on the
 * disk.
 */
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
    // An incomplete copy may be the result of a full disk, and must not take up space there.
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
      showLife()
    }
  } finally {
    db.close()
    earlier.close()
  }
}
