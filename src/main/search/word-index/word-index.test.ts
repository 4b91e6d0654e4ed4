import { existsSync, readFileSync, rmSync, statSync, truncateSync, utimesSync, writeFileSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { writeData } from '../../../testing/stored-meeting.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { tokenize } from '../words.ts'
import { linkMark } from './page-texts.ts'
import { openWordIndex, type PageFile, type WordIndex } from './word-index.ts'

useFreshHome()
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))

const WORDS = 'beta budget quote ann_lee Größe Wi-Fi 会议 纪要 报价单 회의를 [[Plan]] 季度'.split(' ')
/** With so many pages, the index is written to its file. */
const PAGES = 30
const SECTIONS = 80

let number = 0
let pages: PageFile[] = []
beforeEach(() => {
  pages = Array.from({ length: PAGES }, (_, at) => writePage(at, at))
})

/** Writes a page whose words depend on the seed. One of them is on no other page, nor in the name of a temporary folder. */
function writePage(at: number, seed: number): PageFile {
  const word = (of: number) => WORDS[(seed * 7 + of * of + (of % 5) * seed) % WORDS.length]!
  const sections = Array.from(
    { length: SECTIONS },
    (_, of) => `## ${word(of)}\n${word(of + 1)} ${word(3 * of)} only${seed}\n`,
  )
  writeData(`wiki/work/wiki/${at}.md`, `---\nby: Bo ${seed}\n---\n${sections.join('')}`)
  const path = dataPath('wiki/work/wiki', `${at}.md`)
  return { number: ++number, path, version: `${seed}`, mtime: at }
}

const file = () => dataPath('index', 'words')
const nothing = () => {}

async function opened(path = file()): Promise<WordIndex> {
  const index = openWordIndex(path)
  await index.update(pages, [], nothing)
  return index
}

async function answers(index: WordIndex): Promise<unknown> {
  const questions = [
    'beta',
    'what is the budget of Größe',
    '会议纪要',
    '报价 회의',
    'only12 wifi ann_lee',
    '价',
    '单 의',
    'nowhere',
  ]
  const found = questions.map((question) => index.find(tokenize(question), 12))
  const wanted = new Set(pages.slice(0, 5).map((page) => page.number))
  const near = [['ann'], tokenize('季度'), [linkMark('Plan'), 'plan'], ['bo', '7']].map((terms) =>
    index.pagesWith([terms]).sort((one, other) => one - other),
  )
  return [found, near, index.find(['beta'], 3, wanted)]
}

/** Returns the answers of a new index that has just read all pages. */
async function expectedAnswers(): Promise<unknown> {
  const index = await opened(dataPath('index', 'other'))
  const expected = await answers(index)
  await index.close()
  rmSync(dataPath('index', 'other'), { force: true })
  return expected
}

test('questions get the same answers from the file, from memory and from both', async () => {
  let index = await opened()
  expect(JSON.stringify(await answers(index))).toContain('"word":"会议"')
  expect(await answers(index)).toEqual(await expectedAnswers())
  for (let round = 1; round <= 4; round++) {
    // Pages are changed and deleted while the file is being written.
    const changed = pages.splice(round, 4)
    const added = changed.slice(1).map(({ mtime }) => writePage(mtime, 100 * round + mtime))
    pages.push(...added)
    await index.update(
      added,
      changed.map((page) => page.number),
      nothing,
    )
    expect(await answers(index)).toEqual(await expectedAnswers())
    if (round % 2) continue
    await index.close()
    expect(statSync(file()).mode & 0o777).toBe(0o600)
    index = await opened()
    expect(await answers(index)).toEqual(await expectedAnswers())
  }
  await index.close()
})

test('only pages that have changed are read again after a start', async () => {
  await (await opened()).close()
  const [gone, changed, ...others] = pages
  for (const { path } of others) rmSync(path)
  pages = [writePage(1, 500), ...others]
  const index = openWordIndex(file())
  const left: number[] = []
  await index.update(pages, [], (count) => left.push(count))
  expect(left).toEqual([0])
  const found = (word: string) => index.find([word], 99).map((hit) => hit.number)
  expect(found('beta').length).toBeGreaterThan(PAGES / 2)
  expect(found('only500')).toEqual([pages[0]!.number])
  expect(found('beta')).not.toContain(gone!.number)
  expect(found('beta')).not.toContain(changed!.number)
  await index.close()
})

test('pages that have been read are stored while others are still being read', async () => {
  let now = 0
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000))
  const index = openWordIndex(file())
  let isStoredBefore = false
  await index.update(pages, [], (left) => {
    if (left === 0) isStoredBefore = existsSync(file())
  })
  expect(isStoredBefore).toBe(true)
  await index.close()
})

test.each<[string, () => void]>([
  ['was cut off', () => truncateSync(file(), Math.floor(statSync(file()).size / 2))],
  ['is empty', () => writeFileSync(file(), '')],
  ['has another end', () => writeFileSync(file(), `${readFileSync(file(), 'latin1')}x`, 'latin1')],
  ['is damaged where the words are', () => damage(0.2)],
  ['is damaged where the list of the pages is', () => damage(0.98)],
])('a file that %s is made again', async (_, spoil) => {
  await (await opened()).close()
  const whole = readFileSync(file())
  spoil()
  const index = await opened()
  try {
    await answers(index)
  } catch {
    await index.mend()
  }
  expect(await answers(index)).toEqual(await expectedAnswers())
  await index.update([], [], nothing)
  await index.close()
  expect(readFileSync(file()).length).toBeCloseTo(whole.length, -3)
})

test('the words of a deleted page are removed from the file within hours, also after a restart', async () => {
  const hasWord = (word: string) => readFileSync(file()).includes(word)
  const isGone = (word: string) => vi.waitFor(() => expect(hasWord(word)).toBe(false))
  let index = await opened()
  await index.close()
  writeFileSync(`${file()}.tmp-1-1-abc`, 'an interrupted write')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  index = await opened()
  expect(existsSync(`${file()}.tmp-1-1-abc`)).toBe(false)

  const [first, second] = pages.splice(0, 2)
  await index.update([], [first!.number], nothing)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(hasWord('only0')).toBe(true)
  await vi.advanceTimersByTimeAsync(4 * 60 * 60_000)
  vi.useRealTimers()
  await isGone('only0')
  expect(hasWord(`only${second!.version}`)).toBe(true)
  await index.close()

  const yesterday = Date.now() / 1000 - 24 * 60 * 60
  utimesSync(file(), yesterday, yesterday)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  index = await opened()
  await vi.advanceTimersByTimeAsync(15_000)
  vi.useRealTimers()
  await isGone(`${second!.path}`)
  expect(await answers(index)).toEqual(await expectedAnswers())
  await index.close()
})

function damage(at: number): void {
  const bytes = readFileSync(file())
  const start = Math.floor(at * bytes.length)
  bytes.fill(0, start, start + 600)
  writeFileSync(file(), bytes)
}
