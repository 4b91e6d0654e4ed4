// Vectors in sqlite-vec, an extension of the database.

import { createRequire } from 'node:module'
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { errMsg } from '../../../shared/text.ts'
import { findHelperProgram } from '../../foundation/helper-program.ts'
import { CHUNKS_IN_SCOPE, type VectorTable } from './vector-table.ts'

let hasComplained = false

/** False on machines for which there is none. */
export function loadExtension(db: DatabaseSync): boolean {
  try {
    db.loadExtension(extensionPath())
    return true
  } catch (error) {
    if (!hasComplained) console.warn(`[semantic] without sqlite-vec, vectors are scanned: ${errMsg(error)}`)
    hasComplained = true
    return false
  }
}

/** A build carries the library as a plain file beside its code, because SQLite itself reads it. */
function extensionPath(): string {
  const { platform, arch } = process
  const name = `vec0.${platform === 'win32' ? 'dll' : platform === 'darwin' ? 'dylib' : 'so'}`
  const system = platform === 'win32' ? 'windows' : platform
  return (
    findHelperProgram(join(arch, name)) ??
    createRequire(import.meta.url).resolve(`sqlite-vec-${system}-${arch}/${name}`)
  )
}

export function extensionVectors(db: DatabaseSync, dims: number): VectorTable {
  db.exec(
    `create virtual table if not exists vec_chunks using vec0(embedding float[${dims}] distance_metric=cosine)`,
  )
  const insert = db.prepare('insert into vec_chunks (rowid, embedding) values (?, ?)')
  // One at a time: the extension reads its whole table for a list of ids.
  const remove = db.prepare('delete from vec_chunks where rowid = ?')
  return {
    insert: (id, vector) => void insert.run(id, vector),
    remove: (id) => void remove.run(id),
    nearest(vector, count, scope) {
      const nearest = db.prepare(
        `select rowid as id, distance from vec_chunks
         where embedding match :vector and k = :count ${scope ? `and rowid in (${CHUNKS_IN_SCOPE})` : ''}
         order by distance`,
      )
      return nearest.all({ vector, count, ...scope }) as { id: number; distance: number }[]
    },
  }
}
