import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { DatabaseSync } from 'node:sqlite'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { MODEL_E5 } from './embedding-models.ts'
import { openVectorStore, type VectorStore } from './vector-store.ts'

useFreshHome()

let store: VectorStore
beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue())
afterEach(() => store.close())

function open(): void {
  store = openVectorStore(MODEL_E5)
}

let seed = 1
function random(): number {
  seed = (seed * 48271) % 2147483647
  return seed / 2147483647 - 0.5
}

function ofLengthOne(vector: Float32Array): Float32Array {
  const size = Math.sqrt(vector.reduce((sum, value) => sum + value * value, 0))
  return vector.map((value) => value / size)
}

const randomVector = () => Float32Array.from({ length: MODEL_E5.dims }, random)
/** As with a real model, the vectors of all texts have much in common, and a smaller part depends on the topic. */
const common = randomVector()
const topics = Array.from({ length: 50 }, randomVector)
function vectorAbout(topic: number): Float32Array {
  return ofLengthOne(randomVector().map((value, at) => 2 * common[at]! + topics[topic]![at]! + 0.7 * value))
}
const vectors = Array.from({ length: 6000 }, (_, number) => vectorAbout((number * 7) % topics.length))
const question = vectorAbout(3)

const likeness = (one: Float32Array, other: Float32Array) =>
  one.reduce((sum, value, at) => sum + value * other[at]!, 0)

/** Pages with ten chunks each. Every third page is in another wiki, and every second has tags. */
const pages = Array.from({ length: 600 }, (_, number) => ({
  wiki: number % 3 ? 'work' : 'home',
  relPath: `wiki/${number}.md`,
  mtime: number,
  size: 100,
  tags: number % 2 ? ['a', 'b c'] : [],
}))
const vectorsOf = (number: number) => vectors.slice(10 * number, 10 * number + 10)
const chunksOf = (number: number) =>
  vectorsOf(number).map((_, at) => ({ heading: at ? `Part ${at}` : null, offset: 100 * at }))

async function fill(): Promise<void> {
  for (const [number, page] of pages.entries()) {
    // Each page is stored twice, so that the second version replaces the first.
    await store.call('replacePage', page, [{ offset: 5 }], [question])
    await store.call('replacePage', page, chunksOf(number), vectorsOf(number))
  }
}

/** Returns the result that the search must have, by comparing the question with every vector. */
function nearestOfAll(isWanted: (page: (typeof pages)[number]) => boolean) {
  return pages
    .flatMap((page, number) =>
      isWanted(page)
        ? vectorsOf(number).map((vector, at) => ({
            wiki: page.wiki,
            relPath: page.relPath,
            ...chunksOf(number)[at]!,
            score: expect.closeTo(likeness(question, vector), 3),
            exact: likeness(question, vector),
          }))
        : [],
    )
    .sort((one, other) => other.exact - one.exact)
    .slice(0, 40)
    .map(({ exact, ...chunk }) => chunk)
}

async function expectAllFound(): Promise<void> {
  expect(await store.call('countChunks')).toBe(6000)
  expect(await store.call('pages')).toEqual(expect.arrayContaining(pages))
  expect(await store.call('nearest', question, 40)).toEqual(nearestOfAll(() => true))
  expect(await store.call('nearest', question, 40, { wiki: 'work', tags: ['b c'] })).toEqual(
    nearestOfAll(({ wiki, tags }) => wiki === 'work' && tags.length > 0),
  )
}

test('the search finds the same chunks as a comparison with all vectors, also after a restart', async () => {
  open()
  await fill()
  await expectAllFound()
  store.close()
  open()
  await expectAllFound()
  for (const page of pages.slice(1)) await store.call('removePage', page)
  expect(await store.call('nearest', question, 40)).toHaveLength(10)
})

test('the files of earlier versions of Ombrel are still known by their version', async () => {
  open()
  await fill()
  await close()
  const database = new DatabaseSync(dataPath('index', 'knowledge.db'))
  expect(database.prepare('pragma user_version').get()).toEqual({ user_version: -626605468 })
  database.close()
})

test('a page keeps its earlier vectors when the new ones cannot be stored', async () => {
  open()
  const page = { wiki: 'w', relPath: 'wiki/p.md', mtime: 1, size: 9, tags: [] }
  await store.call('replacePage', page, [{ offset: 0 }], [question])
  const chunks = [{ offset: 0 }, { offset: 9 }]
  const failing = store.call('replacePage', { ...page, mtime: 2 }, chunks, [question, new Float32Array(8)])
  await expect(failing).rejects.toThrow()
  expect(await store.call('pages')).toEqual([page])
  expect(await store.call('nearest', question, 5)).toMatchObject([{ offset: 0, score: expect.closeTo(1, 3) }])
})

test('a damaged index is replaced by an empty one', async () => {
  mkdirSync(dataPath('index'), { recursive: true })
  const path = dataPath('index', 'knowledge.db')
  writeFileSync(path, 'no database, but long enough to be taken for one'.repeat(100))
  open()
  expect(await store.call('countChunks')).toBe(0)
  expect(console.warn).toHaveBeenCalledWith(expect.stringContaining('begins anew'))

  // Damaged vectors are only noticed by a question, which is the first to read them.
  await fill()
  await close()
  open()
  await expectAllFound()
  await close()
  const database = readFileSync(path)
  for (let at = 0; at < database.length; at += 4096) {
    const page = database.subarray(at, at + 4096)
    // Parts of the file with headings also have vectors.
    if (page.includes('Part ')) page.fill(7)
  }
  writeFileSync(path, database)
  open()
  expect(await store.call('countChunks')).toBe(6000)
  await expect(store.call('nearest', question, 40)).rejects.toThrow('malformed')
  store.close()
  open()
  expect(await store.call('countChunks')).toBe(0)
})

test('an index in another form, or of another model, is replaced without a warning', async () => {
  mkdirSync(dataPath('index'), { recursive: true })
  const database = new DatabaseSync(dataPath('index', 'knowledge.db'))
  database.exec('pragma user_version = 7; create table chunks (id integer primary key, wiki text not null)')
  database.close()
  open()
  await fill()
  await expectAllFound()
  expect(console.warn).not.toHaveBeenCalled()
})

test('an index in which a vector is missing is replaced, too', async () => {
  open()
  await store.call('replacePage', pages[0]!, chunksOf(0), vectorsOf(0))
  await close()
  // The thread holds the file for another moment after its log has gone.
  const database = new DatabaseSync(dataPath('index', 'knowledge.db'), { timeout: 5000 })
  database.exec('delete from chunks where id = 5')
  database.close()
  open()
  await expect(store.call('nearest', question, 40)).rejects.toThrow('missing')
  store.close()
  open()
  expect(await store.call('countChunks')).toBe(0)
})

/** Closes the index, and waits until everything is in one file. */
async function close(): Promise<void> {
  store.close()
  await vi.waitUntil(() => !existsSync(dataPath('index', 'knowledge.db-wal')))
}
