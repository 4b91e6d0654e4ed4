// Reads the files in which earlier versions of Ombrel stored the vectors of pages, with four bytes for each number. To make
// the vectors again would take hours.

import type { DatabaseSync } from 'node:sqlite'
import type { ChunkPlace, IndexedPage } from './stored-vectors.ts'

/** The version numbers of these files in their two forms. */
export interface EarlierVersions {
  /** The vectors are in the tables of sqlite-vec, an extension of the database. */
  inExtension: number
  /** Each vector has its own row. This form was used on machines for which there was no extension. */
  inRows: number
}

export interface EarlierPage {
  page: IndexedPage
  chunks: ChunkPlace[]
  vectors: Float32Array[]
}

interface Row {
  wiki: string
  rel_path: string
  mtime: number
  tags: string
  heading: string | null
  offset: number
}

export function* earlierPages(
  db: DatabaseSync,
  isInExtension: boolean,
  dims: number,
): Generator<EarlierPage> {
  let current = null as EarlierPage | null
  for (const [row, vector] of isInExtension ? rowsOfExtension(db, dims) : plainRows(db, dims)) {
    const { wiki, rel_path: relPath, mtime, heading, offset } = row
    // All rows of a page follow each other.
    if (current?.page.wiki !== wiki || current.page.relPath !== relPath) {
      if (current) yield current
      const tags = row.tags ? row.tags.split(',') : []
      current = { page: { wiki, relPath, mtime, size: null, tags }, chunks: [], vectors: [] }
    }
    current.chunks.push({ heading, offset })
    current.vectors.push(vector)
  }
  if (current) yield current
}

const COLUMNS = 'wiki, rel_path, mtime, tags, heading, "offset"'

function* plainRows(db: DatabaseSync, dims: number): Generator<[Row, Float32Array]> {
  const rows = db.prepare(`select ${COLUMNS}, embedding from chunks join vectors using (id) order by id`)
  for (const row of rows.iterate()) yield [row as never, vectorIn(row.embedding as Uint8Array, 0, dims)]
}

/**
 * The extension stores a thousand vectors in one block. Each block is kept until a row needs another one, since neighbours
 * mostly share it.
 */
function* rowsOfExtension(db: DatabaseSync, dims: number): Generator<[Row, Float32Array]> {
  const rows = db.prepare(
    `select ${COLUMNS}, place.chunk_id as block, place.chunk_offset as place
     from chunks join vec_chunks_rowids as place on place.rowid = chunks.id order by chunks.id`,
  )
  const readBlock = db.prepare('select vectors from vec_chunks_vector_chunks00 where rowid = ?')
  let held = { block: -1, vectors: new Uint8Array() }
  for (const row of rows.iterate()) {
    const block = row.block as number
    if (held.block !== block) held = { block, vectors: readBlock.get(block)!.vectors as typeof held.vectors }
    yield [row as never, vectorIn(held.vectors, row.place as number, dims)]
  }
}

function vectorIn(bytes: Uint8Array, place: number, dims: number): Float32Array {
  return new Float32Array(bytes.buffer, bytes.byteOffset + 4 * dims * place, dims)
}
