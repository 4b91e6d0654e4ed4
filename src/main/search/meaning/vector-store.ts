// The vectors of all pages, one for each chunk, in a database of their own. They can be made again at any time, so a
// database that can't be read, or that was written in another form, is begun anew.

import { createHash } from 'node:crypto'
import { mkdirSync, rmSync } from 'node:fs'
import { DatabaseSync } from 'node:sqlite'
import type { PagePlace } from '../../../shared/contract/knowledge.ts'
import type { KnowledgeScope } from '../../../shared/contract/meetings.ts'
import { errMsg } from '../../../shared/text.ts'
import { record } from '../../../shared/untrusted.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { givingWay } from '../../foundation/give-way.ts'
import { MODEL_HUB_URL } from '../../foundation/network/addresses.ts'
import type { EmbedModel } from './embedding-models.ts'
import { extensionVectors, loadExtension } from './extension-vectors.ts'
import { scannedVectors } from './scanned-vectors.ts'
import { scopeValues, type VectorTable } from './vector-table.ts'

export interface IndexedPage extends PagePlace {
  /** When the page was last changed as it was indexed, in milliseconds. */
  mtime: number
}

/** Where in its page a vector belongs. */
export interface ChunkPlace {
  heading?: string
  offset: number
}

export interface NearChunk extends PagePlace {
  heading: string | null
  offset: number
  /** 1 for the same meaning. */
  score: number
}

export interface VectorStore {
  pages(): IndexedPage[]
  countChunks(): number
  /** Whole or not at all. */
  replacePage(
    page: IndexedPage & { tags: string[] },
    chunks: ChunkPlace[],
    vectors: Float32Array[],
  ): Promise<void>
  removePage(page: PagePlace): Promise<void>
  /** The nearest first. */
  nearest(vector: Float32Array, count: number, scope?: KnowledgeScope): NearChunk[]
  /** A database that an error has shown to be damaged goes away with it. */
  close(error?: unknown): void
}

export async function openVectorStore(model: EmbedModel): Promise<VectorStore> {
  mkdirSync(dataPath('index'), { recursive: true })
  const path = pathOf(model)
  try {
    return await open(path, model)
  } catch (error) {
    if (!isDamaged(error)) throw error
    console.warn(`[semantic] the index is damaged and begins anew: ${errMsg(error)}`)
    removeDatabase(path)
    return open(path, model)
  }
}

function pathOf(model: EmbedModel): string {
  return dataPath('index', model.databaseFile)
}

export function removeIndex(model: EmbedModel): void {
  removeDatabase(pathOf(model))
}

function removeDatabase(path: string): void {
  for (const end of ['', '-wal', '-shm']) rmSync(path + end, { force: true })
}

const SQLITE_CORRUPT = 11
const SQLITE_NOTADB = 26

function isDamaged(error: unknown): boolean {
  const isKnown = [SQLITE_CORRUPT, SQLITE_NOTADB].includes(Number(record(error).errcode))
  // The extension has no code for it.
  return isKnown || errMsg(error).includes('blob read error')
}

/**
 * What the database says of its vectors: in which form they lie, and which hub's model made them in which way. Those of another are
 * of no use.
 */
function versionFor({ id, mark }: EmbedModel, hasExtension: boolean): number {
  const maker = MODEL_HUB_URL + (mark === id ? '' : mark)
  const hub = createHash('sha1').update(maker).digest().readUInt32BE() >>> 2
  return 2 * hub + (hasExtension ? 0 : 1)
}

async function open(path: string, model: EmbedModel): Promise<VectorStore> {
  const { dims } = model
  let db = new DatabaseSync(path, { allowExtension: true })
  try {
    const hasExtension = loadExtension(db)
    const version = versionFor(model, hasExtension)
    if (db.prepare('pragma user_version').get()!.user_version !== version) {
      db.close()
      removeDatabase(path)
      db = new DatabaseSync(path, { allowExtension: true })
      if (hasExtension) loadExtension(db)
    }
    // The log is put into the database in small portions: the core stands still meanwhile.
    db.exec(`
      pragma journal_mode = wal;
      pragma wal_autocheckpoint = 250;
      pragma synchronous = normal;
      pragma user_version = ${version};
      create table if not exists chunks (
        id integer primary key,
        wiki text not null,
        rel_path text not null,
        heading text,
        "offset" integer not null,
        mtime integer not null,
        tags text not null default ''
      );
      create index if not exists idx_chunks_file on chunks (wiki, rel_path);`)
    return storeIn(db, path, hasExtension ? extensionVectors(db, dims) : await scannedVectors(db, dims))
  } catch (error) {
    if (db.isOpen) db.close()
    throw error
  }
}

function storeIn(db: DatabaseSync, path: string, vectors: VectorTable): VectorStore {
  const idsOf = db.prepare('select id from chunks where wiki = ? and rel_path = ?')
  idsOf.setReadBigInts(true)
  const removeChunk = db.prepare('delete from chunks where id = ?')
  const insertChunk = db.prepare(
    'insert into chunks (wiki, rel_path, heading, "offset", mtime, tags) values (?, ?, ?, ?, ?, ?)',
  )
  insertChunk.setReadBigInts(true)
  const readChunk = db.prepare('select wiki, rel_path, heading, "offset" from chunks where id = ?')

  /** A long page has thousands of chunks: whoever searches meanwhile gets the time, and perhaps half of the page. */
  const giveWay = givingWay()

  async function inOneStep(change: () => Promise<void>): Promise<void> {
    db.exec('begin')
    try {
      await change()
      db.exec('commit')
    } catch (error) {
      if (db.isOpen && db.isTransaction) db.exec('rollback')
      throw error
    }
  }

  async function removeRows({ wiki, relPath }: PagePlace): Promise<void> {
    for (const { id } of idsOf.all(wiki, relPath) as { id: bigint }[]) {
      vectors.remove(id)
      removeChunk.run(id)
      await giveWay()
    }
  }

  return {
    pages() {
      const rows = db
        .prepare('select wiki, rel_path, max(mtime) as mtime from chunks group by wiki, rel_path')
        .all() as { wiki: string; rel_path: string; mtime: number }[]
      return rows.map(({ wiki, rel_path: relPath, mtime }) => ({ wiki, relPath, mtime }))
    },
    countChunks: () => db.prepare('select count(*) as count from chunks').get()!.count as number,
    replacePage: (page, chunks, ofChunks) =>
      inOneStep(async () => {
        await removeRows(page)
        const { wiki, relPath, mtime } = page
        const tags = page.tags.join(',')
        for (const [at, { heading = null, offset }] of chunks.entries()) {
          const { lastInsertRowid } = insertChunk.run(wiki, relPath, heading, offset, mtime, tags)
          vectors.insert(BigInt(lastInsertRowid), ofChunks[at]!)
          await giveWay()
        }
      }),
    removePage: (page) => inOneStep(() => removeRows(page)),
    nearest: (vector, count, scope) =>
      vectors.nearest(vector, count, scopeValues(scope)).flatMap(({ id, distance }) => {
        const row = readChunk.get(id) as
          | { wiki: string; rel_path: string; heading: string | null; offset: number }
          | undefined
        if (!row) return []
        const { wiki, rel_path: relPath, heading, offset } = row
        return [{ wiki, relPath, heading, offset, score: 1 - distance }]
      }),
    close(error) {
      if (db.isOpen) db.close()
      if (isDamaged(error)) removeDatabase(path)
    },
  }
}
