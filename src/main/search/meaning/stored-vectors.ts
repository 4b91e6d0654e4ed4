// The vectors of all pages in their database, one for each chunk, and the search among them.

import type { DatabaseSync } from 'node:sqlite'
import type { PagePlace } from '../../../shared/contract/knowledge.ts'
import type { KnowledgeScope } from '../../../shared/contract/meetings.ts'
import { pageKey } from '../../../shared/knowledge/page-place.ts'
import { inScope } from '../search-scope.ts'
import { commonVector } from './common-vector.ts'
import { inOneStep } from './in-one-step.ts'
import { likelyVectors, signsOf } from './likely-vectors.ts'
import { lengthened, shortened } from './short-vectors.ts'

export interface IndexedPage extends PagePlace {
  /** When the page was last changed as it was indexed, in milliseconds. */
  mtime: number
  tags: string[]
}

/** Where in its page a vector belongs. */
export interface ChunkPlace {
  heading?: string | null
  offset: number
}

export interface NearChunk extends PagePlace {
  heading: string | null
  offset: number
  /** 1 for the same meaning. */
  score: number
}

export interface StoredVectors {
  pages(): IndexedPage[]
  countChunks(): number
  /** Whole or not at all. */
  replacePage(page: IndexedPage, chunks: ChunkPlace[], vectors: Float32Array[]): void
  removePage(page: PagePlace): void
  /** The nearest first. */
  nearest(question: Float32Array, count: number, scope?: KnowledgeScope): NearChunk[]
}

/** What is held in memory of a page. */
interface HeldPage extends IndexedPage {
  /** The id of its first chunk; those of the others follow. */
  first: number
  signs: Uint8Array
}

/** So many of the likely vectors are looked at whole: among them are nearly always the hundred nearest of all. */
const LOOKS = 2000

export function storedVectors(db: DatabaseSync, dims: number): StoredVectors {
  db.exec(`
    create table if not exists pages (
      wiki text not null,
      rel_path text not null,
      mtime integer not null,
      tags text not null,
      first integer not null,
      signs blob not null,
      primary key (wiki, rel_path)
    );
    create table if not exists chunks (
      id integer primary key,
      heading text,
      "offset" integer not null,
      vector blob not null check (length(vector) = ${2 * dims})
    );
    create table if not exists common (vector blob not null)`)
  const insertPage = db.prepare('insert into pages values (?, ?, ?, ?, ?, ?)')
  const insertChunk = db.prepare('insert into chunks values (?, ?, ?, ?)')
  const deletePage = db.prepare('delete from pages where wiki = ? and rel_path = ?')
  const deleteChunks = db.prepare('delete from chunks where id >= ? and id < ?')
  const readChunk = db.prepare('select heading, "offset", vector from chunks where id = ?')

  const common = commonVector(db, dims)
  const held = new Map(heldPages(db).map((page) => [pageKey(page), page]))
  /** The end of a page's chunks, whose ids follow each other. */
  const endOf = ({ first, signs }: HeldPage) => first + (8 * signs.length) / dims
  let next = [...held.values()].reduce((end, page) => Math.max(end, endOf(page)), 1)

  function deleteRows(page: PagePlace): void {
    const before = held.get(pageKey(page))
    if (!before) return
    deletePage.run(page.wiki, page.relPath)
    deleteChunks.run(before.first, endOf(before))
  }

  return {
    pages: () => [...held.values()].map(({ first, signs, ...page }) => page),
    countChunks: () => [...held.values()].reduce((count, page) => count + endOf(page) - page.first, 0),
    replacePage({ wiki, relPath, mtime, tags }, chunks, vectors) {
      const signs = new Uint8Array((chunks.length * dims) / 8)
      const page = { wiki, relPath, mtime, tags, first: next, signs }
      inOneStep(db, () => {
        deleteRows(page)
        for (const [place, { heading = null, offset }] of chunks.entries()) {
          const vector = vectors[place]!
          insertChunk.run(next + place, heading, offset, shortened(vector))
          signs.set(signsOf(vector, common), (place * dims) / 8)
        }
        insertPage.run(wiki, relPath, mtime, JSON.stringify(tags), next, signs)
      })
      next = endOf(page)
      held.set(pageKey(page), page)
    },
    removePage(page) {
      inOneStep(db, () => deleteRows(page))
      held.delete(pageKey(page))
    },
    nearest(question, count, scope) {
      const pages = [...held.values()].filter((page) => inScope(page, scope))
      const near = likelyVectors(question, common, pages, LOOKS).map(({ group, place }): NearChunk => {
        const { heading, offset, vector } = readChunk.get(group.first + place) as unknown as StoredChunk
        const { wiki, relPath } = group
        return { wiki, relPath, heading, offset, score: likeness(question, lengthened(vector)) }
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

function heldPages(db: DatabaseSync): HeldPage[] {
  const rows = db.prepare('select wiki, rel_path as relPath, mtime, tags, first, signs from pages').all()
  return rows.map((row) => ({ ...(row as unknown as HeldPage), tags: JSON.parse(row.tags as string) }))
}

function likeness(one: Float32Array, other: Float32Array): number {
  let sum = 0
  for (let at = 0; at < one.length; at++) sum += one[at]! * other[at]!
  return sum
}
