/*
 * Measures search at two levels with the same page texts. First, the index of words and minisearch
 * run side by side in this process, where time and memory of building them can be compared. Then
 * the pages are written into the home of the running application, and its search is called from
 * the window. The second part starts only when the first has ended, so they don't compete for the
 * processor.
 */
import { mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import MiniSearch from 'minisearch'
import { chunkContent } from '../../src/main/search/chunks.ts'
import { openWordIndex } from '../../src/main/search/word-index/word-index.ts'
import { tokenize, wordOf } from '../../src/main/search/words.ts'
import { type Figure, medians } from './figure.ts'
import { inFreshHome } from './fresh-home.ts'
import { makeQuestions, pageTexts } from './page-texts.ts'
import type { Subject } from './subject.ts'

/** The number can be changed, but minisearch needs more than a minute for ten thousand pages. */
const PAGES = Number(process.env.OMBREL_BENCH_PAGES ?? 2000)
const QUESTIONS = 60
const ROUNDS = 9

/** Compares the index of words with the library minisearch, and measures the whole search as the user has it. */
export async function measureSearch(subject: Subject): Promise<Figure[]> {
  const pages = pageTexts(PAGES)
  return [
    ...(await inFreshHome((home) => compareIndexes(pages, home))),
    ...(await searchInCore(subject, pages)),
  ]
}

async function compareIndexes(pages: string[], home: string): Promise<Figure[]> {
  // The pages are written before `costOf` begins, so writing them doesn't count as work of the
  // index.
  const files = pages.map((content, number) => {
    const path = join(home, `${number}.md`)
    writeFileSync(path, content)
    return { number, path, version: '', mtime: 0 }
  })
  const index = openWordIndex(join(home, 'words'))
  const ours = await costOf(async () => {
    await index.update(files, [], () => {})
  })

  // The library gets the same chunks and words as the index.
  const library = new MiniSearch({
    fields: ['text'],
    // Minisearch also uses this function for the questions, so they are split and reduced in the
    // same way as the chunks.
    tokenize: (text) => tokenize(text).map(wordOf),
    // Leaves the words as they are. By default, the library would change them to lower case once
    // more.
    processTerm: (term) => term,
  })
  const theirs = await costOf(() => {
    for (const [page, content] of pages.entries()) {
      // Minisearch refuses an id that it already has. A page can have several chunks, so the
      // offset is added to its number: the chunk at 120 of page 3 becomes "3 120".
      library.addAll(chunkContent(content).map(({ offset, text }) => ({ id: `${page} ${offset}`, text })))
    }
  })

  const questions = makeQuestions(QUESTIONS)
  // Takes a way to search and returns the function that `medians` runs in each round. Both sides
  // answer the same questions, and the result is the mean time for one of them.
  const timeFor = (find: (question: string) => unknown) => async () => {
    const begin = performance.now()
    for (const question of questions) find(question)
    return (performance.now() - begin) / questions.length
  }
  const times = await medians(ROUNDS, {
    ours: timeFor((question) => index.find(tokenize(question), 30)),
    theirs: timeFor((question) => library.search(question)),
  })
  // The index is still being written to its file.
  await index.close()
  const minisearch = (value: number) => ({ name: 'minisearch', value })
  return [
    {
      name: `Question to the index of words of ${PAGES} pages`,
      value: times.ours,
      unit: 'ms',
      yardstick: minisearch(times.theirs),
      // The library looks for exact words here, and the index for those that are like them, too.
      limit: 0.5,
    },
    {
      name: 'Making the index of words',
      value: ours.time,
      unit: 'ms',
      yardstick: minisearch(theirs.time),
      limit: 0.1,
    },
    {
      name: 'Memory of the index of words',
      value: ours.memory,
      unit: 'MB',
      yardstick: minisearch(theirs.memory),
      limit: 0.33,
    },
  ]
}

// The flag has to be set before the new context is made, because only then does that context have
// a global `gc`. Without it, the next line would throw.
setFlagsFromString('--expose-gc')
const collectGarbage: () => void = runInNewContext('gc')

/**
 * Returns how long the work takes in ms, and how many MB remain in use after it. The collection of
 * garbage lies outside the measured time on both ends. Whatever the work builds must still be
 * referenced afterwards, or it would be collected and not counted; both indexes are, since the
 * questions use them later.
 */
async function costOf(work: () => unknown): Promise<{ time: number; memory: number }> {
  const before = memoryInUse()
  const begin = performance.now()
  await work()
  const time = performance.now() - begin
  return { time, memory: memoryInUse() - before }
}

/** Returns the memory of this process in MB, without what is no longer needed. */
function memoryInUse(): number {
  collectGarbage()
  const { heapUsed, arrayBuffers } = process.memoryUsage()
  // Typed arrays keep their content outside the heap, so `heapUsed` alone would miss it.
  return (heapUsed + arrayBuffers) / 1e6
}

/**
 * Needs the application to be running, since it writes pages into its home and searches from its
 * window. The longest wait is measured before the rounds, because it is about the first search.
 */
async function searchInCore(subject: Subject, pages: string[]): Promise<Figure[]> {
  const folder = join(subject.home, '.ombrel', 'wiki', 'bench', 'wiki')
  mkdirSync(folder, { recursive: true })
  for (const [number, content] of pages.entries()) writeFileSync(join(folder, `${number}.md`), content)

  // The search isn't awaited at first, so that status requests can run one after the other beside
  // it, and the slowest of them is kept. `finally` ends the loop even if the search fails, and the
  // `await` after the loop then passes that error on.
  const longestWait = await subject.run<number>(`
    let isSearching = true
    const search = ombrel.wiki.search({ query: 'ba' }).finally(() => { isSearching = false })
    let longest = 0
    while (isSearching) {
      const begin = performance.now()
      await ombrel.startup.status()
      longest = Math.max(longest, performance.now() - begin)
    }
    await search
    return longest`)
  // As JSON, the questions can stand in the script as an array. There are as many as rounds, which
  // is why the script divides by `ROUNDS`: each of the 9 rounds runs all 9 questions.
  const questions = JSON.stringify(makeQuestions(ROUNDS))
  const times = await medians(ROUNDS, {
    async files() {
      const begin = performance.now()
      // The yardstick only asks for the data of each file and doesn't read its content.
      for (const name of readdirSync(folder)) statSync(join(folder, name))
      return performance.now() - begin
    },
    search: () =>
      subject.run<number>(`
        const begin = performance.now()
        for (const query of ${questions}) await ombrel.wiki.search({ query })
        return (performance.now() - begin) / ${ROUNDS}`),
  })
  // The subject outlives this function, so the pages would otherwise stay in its home.
  rmSync(folder, { recursive: true })
  return [
    {
      name: 'Longest wait of a request while the first search reads pages',
      value: longestWait,
      unit: 'ms',
      limit: 50,
    },
    {
      name: 'Search until the page has it',
      value: times.search,
      unit: 'ms',
      yardstick: { name: 'looking at each file', value: times.files },
    },
  ]
}
