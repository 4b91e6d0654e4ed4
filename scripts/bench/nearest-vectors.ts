import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { getLoadablePath } from 'sqlite-vec'
import { MODEL_E5 } from '../../src/main/search/meaning/embedding-models.ts'
import { openVectorStore } from '../../src/main/search/meaning/vector-store.ts'
import { createDesk } from '../../src/platform/desk/desk.ts'
import { useDesktop } from '../../src/platform/desktop.ts'
import { type Figure, medians, timeOf } from './figure.ts'
import { inFreshHome } from './fresh-home.ts'

const PAGES = 1500
const CHUNKS_A_PAGE = 7
/** What a search over all pages asks for. */
const NEAREST = 120

/** Looks into the index of a large knowledge base, beside the bare extension with the same vectors. */
export function measureNearestVectors(): Promise<Figure[]> {
  return inFreshHome(measure)
}

async function measure(home: string): Promise<Figure[]> {
  useDesktop(createDesk())
  const store = await openVectorStore(MODEL_E5)
  for (let page = 0; page < PAGES; page++) {
    const vectors = Array.from({ length: CHUNKS_A_PAGE }, randomVector)
    const place = { wiki: 'default', relPath: `wiki/${page}.md`, mtime: page, tags: [] }
    await store.replacePage(
      place,
      vectors.map((_, offset) => ({ offset })),
      vectors,
    )
  }
  const file = join(home, '.ombrel', 'index', MODEL_E5.databaseFile)
  const bare = new DatabaseSync(file, { allowExtension: true })
  bare.loadExtension(getLoadablePath())
  const nearest = bare.prepare('select rowid, distance from vec_chunks where embedding match ? and k = ?')

  const times = await medians(25, {
    ours: timeOf(() => store.nearest(randomVector(), NEAREST)),
    alone: timeOf(() => nearest.all(randomVector(), NEAREST)),
  })
  bare.close()
  store.close()
  return [
    {
      name: `Nearest vectors of ${(PAGES * CHUNKS_A_PAGE).toLocaleString('en')}`,
      value: times.ours,
      unit: 'ms',
      yardstick: { name: 'sqlite-vec alone', value: times.alone },
      limit: 1.2,
    },
  ]
}

function randomVector(): Float32Array {
  return Float32Array.from({ length: MODEL_E5.dims }, () => Math.random() - 0.5)
}
