/*
 * Runs `indexPages` over a single page in a fresh data folder, with a real vector store and a
 * made-up `embed` that records its texts. `index` returns those texts, so the tests can tell
 * embedded chunks from reused ones. Each test rewrites the page, calls `index` again, and then
 * looks at the store or at its files on disk.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { listWikiPages } from '../../knowledge/page-list.ts'
import { MODEL_E5 } from './embedding-models.ts'
import { indexPages } from './index-pages.ts'
import { openVectorStore, type VectorStore } from './vector-store.ts'

useFreshHome()

let store: VectorStore
beforeEach(() => {
  store = openVectorStore(MODEL_E5)
})
afterEach(() => store.close())

function writePage(text: string, time: number): void {
  const path = dataPath('wiki', 'default', 'wiki', 'plan.md')
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, text)
  // The time is in seconds and is set explicitly, so a test decides whether `indexPages` sees a
  // new date.
  utimesSync(path, time, time)
}

/** Returns a vector that depends on the length of the text, which differs between the texts of these tests. */
const vectorOf = (text: string) =>
  Float32Array.from({ length: MODEL_E5.dims }, (_, at) => Number(at === text.length))

/** Returns the texts for which vectors were made. */
async function index(): Promise<string[]> {
  const embedded: string[] = []
  await indexPages(store, await listWikiPages(), {
    async embed(text) {
      embedded.push(text)
      return vectorOf(text)
    },
  })
  return embedded
}

test('only texts that have changed get new vectors, even if the page keeps its date', async () => {
  writePage('# Plan\nBudget\n## People\n[[Anna]]\n', 1000)
  expect(await index()).toEqual(['Plan\nBudget\n', 'People\n[[Anna]]\n'])
  expect(await index()).toEqual([])

  // The date stays at 1000, but the file grows by ten bytes, so the page is read again. The hash
  // of its first chunk is already known.
  writePage('# Plan\nBudget\n## People\n[[Anna Lindqvist]]\n', 1000)
  expect(await index()).toEqual(['People\n[[Anna Lindqvist]]\n'])
  writePage('# New\nfirst\n# Plan\nBudget\n', 2000)
  expect(await index()).toEqual(['New\nfirst\n'])
  // Asks for 9 but gets 2, so the vector of "People" is gone. "Budget" now starts at 6 + 6 + 7 =
  // 19, and its reused vector still matches exactly.
  const near = await store.call('nearest', vectorOf('Plan\nBudget\n'), 9)
  expect(near.map(({ offset, score }) => [offset, score])).toEqual([
    [19, 1],
    [6, 0],
  ])
})

test('the headings of deleted and changed pages leave the disk', async () => {
  const stored = () =>
    readdirSync(dataPath('index'))
      .map((name) => readFileSync(dataPath('index', name), 'latin1'))
      .join()
  writePage('# Severance\nAnna\n', 1000)
  await index()
  expect(stored()).toContain('Severance')
  writePage('# Holidays\nAnna\n', 2000)
  await index()
  expect(stored()).toContain('Holidays')
  expect(stored()).not.toContain('Severance')
  // With no page left to embed, the erasing that follows the removal of vanished pages has to do
  // this.
  rmSync(dataPath('wiki', 'default'), { recursive: true })
  await index()
  expect(stored()).not.toContain('Holidays')
})
