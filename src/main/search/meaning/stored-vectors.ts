// Stores the vectors of all pages in a database, one for each chunk, and finds those that are closest to a question.

import type { DatabaseSync } from 'node:sqlite'
import type { KnowledgeScope } from '../../../shared/contract/meetings.ts'
import type { PagePlace } from '../../../shared/contract/wiki.ts'
import { pageKey } from '../../../shared/knowledge/page-place.ts'
import { parsedJson } from '../../../shared/untrusted.ts'
import { inScope } from '../search-scope.ts'
import { commonVector, SAMPLE } from './common-vector.ts'
import { inTransaction } from './in-transaction.ts'
import { likelyVectors, signsOf } from './likely-vectors.ts'
import { lengthened, likeness, shortened } from './short-vectors.ts'

export interface IndexedPage extends PagePlace {
  /** When the page was last changed as it was indexed, in milliseconds. */
  mtime: number
  /** The size of the file at that time. */
  size: number
  tags: string[]
}

/** The part of a page that a vector belongs to. */
export interface ChunkPlace {
  heading?: string | null
  offset: number
  /** The hash of the text that the vector was made from. */
  hash?: string | null
}

export interface NearChunk extends PagePlace {
  heading: string | null
  offset: number
  /** How similar the vectors are. 1 is the most. */
  score: number
}

export interface StoredVectors {
  pages(): IndexedPage[]
  countChunks(): number
  hashesOf(page: PagePlace): string[]
  /**
   * Replaces all chunks of a page, or none if that fails. A vector can be null if the page already has a chunk with the same
   * hash.
   */
  replacePage(page: IndexedPage, chunks: ChunkPlace[], vectors: (Float32Array | null)[]): void
  removePage(page: PagePlace): void
  /** Removes from the disk what was deleted or replaced: the headings of pages are there too. */
  eraseDeleted(): void
  /** Returns the chunks that are closest to a question, the closest first. */
  nearest(question: Float32Array, count: number, scope?: KnowledgeScope): NearChunk[]
}

/** The file can be read, but something is missing or makes no sense. */
export class DamagedVectors extends Error {}

/** What is kept in memory for each page. */
interface HeldPage extends IndexedPage {
  /** The id of the page's first chunk. The ids of the others follow. */
  first: number
  signs: Uint8Array
}

/** How many likely vectors are compared completely. These nearly always include the hundred closest of all vectors. */
const LIKELY_COUNT = 2000

export function storedVectors(db: DatabaseSync, dims: number): StoredVectors {
  db.exec(`
    pragma secure_delete = on;
    create table if not exists pages (
      wiki text not null,
      rel_path text not null,
      mtime integer not null,
      size integer,
      tags text not null,
      first integer not null,
      signs blob not null,
      primary key (wiki, rel_path)
    );
    create table if not exists chunks (
      id integer primary key,
      heading text,
      "offset" integer not null,
      hash text,
      vector blob not null check (length(vector) = ${2 * dims})
    );
    create table if not exists common (vector blob not null)`)
  const insertPage = db.prepare('insert into pages values (?, ?, ?, ?, ?, ?, ?)')
  const insertChunk = db.prepare('insert into chunks values (?, ?, ?, ?, ?)')
  const deletePage = db.prepare('delete from pages where wiki = ? and rel_path = ?')
  const deleteChunks = db.prepare('delete from chunks where id >= ? and id < ?')
  const readHashed = db.prepare(
    'select hash, vector from chunks where id >= ? and id < ? and hash is not null',
  )
  const readChunk = db.prepare('select heading, "offset", vector from chunks where id = ?')

  let common = commonVector(db, dims)
  let held = heldPages(db)
  /** Returns the id after the page's last chunk. */
  const endOf = ({ first, signs }: HeldPage) => first + (8 * signs.length) / dims
  let next = [...held.values()].reduce((end, page) => Math.max(end, endOf(page)), 1)

  /** Returns the stored vectors of a page by the hashes of their texts. */
  function hashedVectors(place: PagePlace): Map<string, Uint8Array> {
    const page = held.get(pageKey(place))
    const rows = page ? readHashed.all(page.first, endOf(page)) : []
    return new Map(rows.map(({ hash, vector }) => [hash as string, vector as Uint8Array]))
  }

  function deleteRows(page: PagePlace): void {
    const before = held.get(pageKey(page))
    if (!before) return
    deletePage.run(page.wiki, page.relPath)
    deleteChunks.run(before.first, endOf(before))
  }

  return {
    pages: () => [...held.values()].map(({ first, signs, ...page }) => page),
    countChunks: () => [...held.values()].reduce((count, page) => count + endOf(page) - page.first, 0),
    hashesOf: (page) => [...hashedVectors(page).keys()],
    replacePage({ wiki, relPath, mtime, size, tags }, chunks, vectors) {
      const signs = new Uint8Array((chunks.length * dims) / 8)
      const page = { wiki, relPath, mtime, size, tags, first: next, signs }
      const before = hashedVectors(page)
      inTransaction(db, () => {
        deleteRows(page)
        for (const [place, { heading = null, offset, hash = null }] of chunks.entries()) {
          const vector = vectors[place] ?? lengthened(before.get(hash!)!)
          insertChunk.run(next + place, heading, offset, hash, shortened(vector))
          signs.set(signsOf(vector, common), (place * dims) / 8)
        }
        insertPage.run(wiki, relPath, mtime, size, JSON.stringify(tags), next, signs)
      })
      held.set(pageKey(page), page)
      const hadSample = next > SAMPLE
      next = endOf(page)
      if (hadSample || next <= SAMPLE) return
      common = commonVector(db, dims)
      held = heldPages(db)
    },
    removePage(page) {
      inTransaction(db, () => deleteRows(page))
      held.delete(pageKey(page))
    },
    eraseDeleted() {
      // The log keeps earlier contents until it is emptied.
      db.exec('pragma wal_checkpoint(truncate)')
    },
    nearest(question, count, scope) {
      const pages = [...held.values()].filter((page) => inScope(page, scope))
      const near = likelyVectors(question, common, pages, LIKELY_COUNT).map(({ group, place }): NearChunk => {
        const chunk = readChunk.get(group.first + place)
        if (!chunk) throw new DamagedVectors('a vector is missing')
        const { heading, offset, vector } = chunk as unknown as StoredChunk
        const { wiki, relPath } = group
        return { wiki, relPath, heading, offset, score: likeness(question, vector) }
      })
      return near.sort((one, other) => other.score - one.score).slice(0, count)
    },
  }
}

interface StoredChunk {
  heading: string | null
  offset: number
  vector: Uint8Array
}

function heldPages(db: DatabaseSync): Map<string, HeldPage> {
  const pages = new Map<string, HeldPage>()
  const columns = 'wiki, rel_path as relPath, mtime, size, tags, first, signs'
  for (const row of db.prepare(`select ${columns} from pages`).iterate()) {
    const tags = parsedJson(row.tags as string)
    if (!Array.isArray(tags)) throw new DamagedVectors('the tags of a page make no sense')
    const page = { ...(row as unknown as HeldPage), tags }
    pages.set(pageKey(page), page)
  }
  return pages
}
