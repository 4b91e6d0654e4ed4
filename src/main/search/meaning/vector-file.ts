// Opens the file with the vectors of all pages. A file that is damaged, or that has the vectors of another model, is replaced
// by an empty one. Its vectors are then made again, which can take hours.

import { existsSync } from 'node:fs'
import { DatabaseSync } from 'node:sqlite'
import { errMsg } from '../../../shared/text.ts'
import { record } from '../../../shared/untrusted.ts'
import { removeVectorFile } from './remove-vector-file.ts'
import { DamagedVectors, type StoredVectors, storedVectors } from './stored-vectors.ts'

export interface VectorFile {
  path: string
  /** How many numbers a vector has. */
  dims: number
  /** Stands for the model that has made the vectors, and for the format of the file. */
  version: number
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

function open({ path, dims, version }: VectorFile): Omit<OpenVectorFile, 'damage'> {
  if (existsSync(path) && versionOf(path) !== version) removeVectorFile(path)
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
