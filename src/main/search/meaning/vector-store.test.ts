import { readFileSync, writeFileSync } from 'node:fs'
import { setImmediate } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { MODEL_E5 } from './embedding-models.ts'
import { openVectorStore, type VectorStore } from './vector-store.ts'

useFreshHome()
useBareDesktop({ application: { applicationFolder: '/nowhere', resourcesFolder: '/nowhere' } })

const { arch } = process
const setMachine = (kind: string) => Object.defineProperty(process, 'arch', { value: kind })
beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue())
afterEach(() => void setMachine(arch))

let seed = 1
function randomVector(): Float32Array {
  const vector = Float32Array.from({ length: 384 }, () => {
    seed = (seed * 48271) % 2147483647
    return seed / 2147483647 - 0.5
  })
  const size = Math.sqrt(vector.reduce((sum, value) => sum + value * value, 0))
  return vector.map((value) => value / size)
}

const vectors = Array.from({ length: 1500 }, randomVector)

/** Ten chunks a page; some pages come twice, some go again. */
async function fill(store: VectorStore): Promise<void> {
  const replace = (page: number, from: number) =>
    store.replacePage(
      {
        wiki: page % 3 ? 'work' : 'home',
        relPath: `wiki/${page}.md`,
        mtime: page,
        tags: page % 2 ? ['a'] : [],
      },
      vectors.slice(from, from + 10).map((_, at) => ({ offset: from + at })),
      vectors.slice(from, from + 10),
    )
  for (let page = 0; page < 120; page++) await replace(page, page * 10)
  for (let page = 0; page < 120; page += 7) await replace(page, 1200 + (page / 7) * 10)
  for (let page = 3; page < 120; page += 11)
    await store.removePage({ wiki: 'home', relPath: `wiki/${page}.md` })
}

const question = randomVector()

test('a machine without the extension finds the same chunks', async () => {
  const answers = async () => {
    const store = await openVectorStore(MODEL_E5)
    if (store.countChunks() === 0) await fill(store)
    const found = [undefined, { wiki: 'home' }, { wiki: 'work', tags: ['A'] }].map((scope) =>
      store
        .nearest(question, 40, scope)
        .map(({ relPath, offset, score }) => `${relPath} ${offset} ${score.toFixed(4)}`),
    )
    const state = { found, pages: store.pages(), chunks: store.countChunks() }
    store.close()
    return state
  }
  const withExtension = await answers()
  expect(withExtension.found.map(({ length }) => length)).toEqual([40, 40, 40])
  const header = readFileSync(dataPath('index', 'knowledge.db')).subarray(0, 16).toString()
  expect(header).toMatch(/^SQLite format 3/)

  setMachine('abacus')
  expect(await answers()).toEqual(withExtension)
  expect(console.warn).toHaveBeenCalledWith(expect.stringMatching(/without sqlite-vec/))
  // Once more, from what is stored.
  expect(await answers()).toEqual(withExtension)
})

test('a page is replaced whole or not at all', async () => {
  const store = await openVectorStore(MODEL_E5)
  const page = { wiki: 'w', relPath: 'wiki/p.md', mtime: 1, tags: [] }
  await store.replacePage(page, [{ offset: 0 }], [question])
  const failing = store.replacePage(
    { ...page, mtime: 2 },
    [{ offset: 0 }, { offset: 9 }],
    [question, new Float32Array(3)],
  )
  await expect(failing).rejects.toThrow()
  expect(store.pages()).toEqual([{ wiki: 'w', relPath: 'wiki/p.md', mtime: 1 }])
  expect(store.nearest(question, 5)).toMatchObject([{ offset: 0, score: expect.closeTo(1, 5) }])
  store.close()
})

test('while a long page is replaced, others search, and a quit leaves the page as it was', async () => {
  const chunks = vectors.map((_, offset) => ({ offset }))
  const page = { wiki: 'w', relPath: 'wiki/long.md', mtime: 1, tags: [] }
  const store = await openVectorStore(MODEL_E5)
  await store.replacePage({ ...page, relPath: 'wiki/p.md' }, [{ offset: 0 }], [question])
  await store.replacePage(page, chunks, vectors)
  const replacing = store.replacePage({ ...page, mtime: 2 }, chunks, vectors).catch((error: Error) => error)
  await setImmediate()
  expect(store.countChunks()).not.toBe(1501)
  expect(store.nearest(question, 5)[0]).toMatchObject({ relPath: 'wiki/p.md' })
  store.close()
  expect(await replacing).toBeInstanceOf(Error)

  const again = await openVectorStore(MODEL_E5)
  expect(again.pages()).toContainEqual({ wiki: 'w', relPath: 'wiki/long.md', mtime: 1 })
  expect(again.countChunks()).toBe(1501)
  expect(again.nearest(vectors[700]!, 1)).toMatchObject([{ offset: 700 }])
  again.close()
})

test('a damaged index begins anew', async () => {
  const first = await openVectorStore(MODEL_E5)
  await fill(first)
  first.close()
  writeFileSync(
    dataPath('index', 'knowledge.db'),
    'no database, but long enough to be taken for one'.repeat(100),
  )
  const second = await openVectorStore(MODEL_E5)
  expect(second.countChunks()).toBe(0)
  second.close()
})
