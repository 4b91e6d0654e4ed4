/*
 * Fills two databases with the same random vectors, one through the app's own vector store and one
 * as a plain sqlite-vec table, then asks both for the nearest ones. The medians of 25 rounds
 * become one figure, with the plain table as its yardstick.
 */
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { getLoadablePath } from 'sqlite-vec'
import { MODEL_E5 } from '../../src/main/search/meaning/embedding-models.ts'
import { openVectorStore } from '../../src/main/search/meaning/vector-store.ts'
import { type Figure, medians, timeOf } from './figure.ts'
import { inFreshHome } from './fresh-home.ts'

const PAGES = 4000
const CHUNKS_A_PAGE = 50
/** How many vectors a search for pages asks for. */
const NEAREST = 120

/**
 * Measures the search among the vectors of many pages. The yardstick is sqlite-vec, which compares the question with every
 * whole vector.
 */
export function measureNearestVectors(): Promise<Figure[]> {
  return inFreshHome(measure)
}

async function measure(home: string): Promise<Figure[]> {
  const store = openVectorStore(MODEL_E5)
  const bare = new DatabaseSync(join(home, 'bare.db'), { allowExtension: true })
  bare.loadExtension(getLoadablePath())
  // The transaction opened here lasts until `commit` after the loop. Without it, each of the
  // 200,000 inserts (4000 pages of 50) would be a transaction of its own.
  bare.exec(`create virtual table vectors using vec0(embedding float[${MODEL_E5.dims}]); begin`)
  const insert = bare.prepare('insert into vectors (embedding) values (?)')
  for (let page = 0; page < PAGES; page++) {
    const vectors = Array.from({ length: CHUNKS_A_PAGE }, randomVector)
    const place = { wiki: 'default', relPath: `wiki/${page}.md`, mtime: page, size: 100, tags: [] }
    // Chunk and vector belong together by their position in the two arrays.
    const chunks = vectors.map((_, offset) => ({ offset }))
    await store.call('replacePage', place, chunks, vectors)
    for (const vector of vectors) insert.run(vector)
  }
  bare.exec('commit')
  const nearest = bare.prepare('select rowid, distance from vectors where embedding match ? and k = ?')

  // Each call draws a new question, so neither side can answer from an earlier result.
  const times = await medians(25, {
    ours: timeOf(() => store.call('nearest', randomVector(), NEAREST)),
    theirs: timeOf(() => nearest.all(randomVector(), NEAREST)),
  })
  bare.close()
  store.close()
  return [
    {
      name: `Nearest vectors of ${(PAGES * CHUNKS_A_PAGE).toLocaleString('en')}`,
      value: times.ours,
      unit: 'ms',
      yardstick: { name: 'sqlite-vec alone', value: times.theirs },
      limit: 0.5,
    },
  ]
}

function randomVector(): Float32Array {
  // Each number lies from -0.1 to just below 0.1: a random 0.75 becomes 0.05.
  return Float32Array.from({ length: MODEL_E5.dims }, () => (Math.random() - 0.5) / 5)
}
