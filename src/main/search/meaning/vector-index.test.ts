import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Worker } from 'node:worker_threads'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SemanticStatus } from '../../../shared/contract/wiki.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { hub } from '../../../testing/model-hub.ts'
import { dataPath } from '../../foundation/data-folder.ts'

useFreshHome()

/** The latest thread with each name. */
const threads = vi.hoisted(() => new Map<string, Worker>())
vi.mock('../../foundation/start-thread.ts', async (original) => {
  const { startThread } = await original<typeof import('../../foundation/start-thread.ts')>()
  return {
    startThread(...order: Parameters<typeof startThread>) {
      const thread = startThread(...order)
      threads.set(order[1], thread)
      return thread
    },
  }
})

const MANIFEST = 'Xenova-multilingual-e5-small.manifest.json'

const pushed: SemanticStatus[] = []
const window = { send: (_: string, status: SemanticStatus) => pushed.push(status) }
const desktop = {
  application: { applicationFolder: '/nowhere', resourcesFolder: '/nowhere' },
  windows: { all: () => [window] },
}

/** Loads the modules again, as a start of Ombrel does. */
async function start(): Promise<void> {
  vi.resetModules()
  const { useDesktop } = await import('../../../platform/desktop.ts')
  useDesktop(desktop as never)
  index = await import('./vector-index.ts')
  embedding = await import('./embed.ts')
}

let index: typeof import('./vector-index.ts')
let embedding: typeof import('./embed.ts')
beforeEach(async () => {
  pushed.length = 0
  await start()
})
afterEach(() => index.closeVectorIndex())

let written = 0
function writePage(wiki: string, name: string, text: string, tags: string[] = []): void {
  const path = dataPath('wiki', wiki, 'wiki', `${name}.md`)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, `---\ntags: [${tags.join(', ')}]\n---\n\n# ${name}\n\n${text}\n`)
  // Two changes within the same millisecond would count as one.
  written += 1000
  utimesSync(path, new Date(1.8e12 + written), new Date(1.8e12 + written))
}

/** Waits for a status with this phase, and returns it. */
async function status(phase: SemanticStatus['phase']): Promise<SemanticStatus> {
  for (;;) {
    const found = pushed.find((each) => each.phase === phase)
    if (found) return found
    await wait(5)
  }
}

const found = async (question: string, ...more: [number?, Parameters<typeof index.semanticQuery>[2]?]) =>
  (await index.semanticQuery(question, more[0] ?? 1, more[1])).map(({ relPath }) => relPath.slice(5, -3))

function writePages(): void {
  writePage('default', 'Marketing', 'The budget for marketing is 40,000 euros this year.')
  writePage('default', 'Cat', 'Our cat sleeps on the sofa all day.')
  writePage('home', 'Anna', 'Anna takes her holiday in August.', ['Family'])
  writePage('work', '会议', '会议定在星期三下午。')
  writePage('work', 'Printer', 'The new printer is on the second floor.', ['office_2'])
}

test('a question finds pages with the same meaning, even without a common word', async () => {
  writePages()
  index.initSemanticOnStartup(true, 0)
  expect(index.semanticAvailable()).toBe(false)
  expect(await status('ready')).toMatchObject({ enabled: true, indexedFiles: 5, totalFiles: 5, chunks: 5 })
  expect(pushed.map(({ phase }) => phase)).toEqual(
    expect.arrayContaining(['downloading', 'indexing', 'ready']),
  )

  expect(await found('How much money can we spend on marketing?')).toEqual(['Marketing'])
  expect(await found('when is Anna on vacation')).toEqual(['Anna'])
  expect(await found('the meeting on Wednesday')).toEqual(['会议'])
  expect(await found('预算是多少')).toEqual(['Marketing'])
  const [hit] = await index.semanticQuery('printers, which floor?', 1)
  expect(hit).toMatchObject({ wiki: 'work', heading: 'Printer', score: expect.closeTo(0.4, 0) })
  const page = readFileSync(dataPath('wiki', 'work', hit!.relPath), 'utf8')
  expect(page.slice(hit!.chunkOffset).trim()).toMatch(/^The new printer/)

  // The result shows the passage, although it has no word of the question.
  const { searchWikiPages } = await import('../wiki-search.ts')
  const [first] = await searchWikiPages('预算是多少')
  expect(first).toMatchObject({ title: 'Marketing', hits: 0, matchLen: 0, isOnlyNear: true })
  const [printer, next] = await searchWikiPages('printer')
  expect([printer!.isOnlyNear, next!.isOnlyNear]).toEqual([undefined, true])
  expect(first!.snippet).toContain('40,000 euros')

  const inScope = async (scope: Parameters<typeof index.semanticQuery>[2]) =>
    (await found('printer', 9, scope)).sort()
  expect(await inScope({ wiki: 'home' })).toEqual(['Anna', 'Cat', 'Marketing'])
  expect(await inScope({ tags: ['Family', 'none'] })).toEqual(['Anna'])
  // "_" and "%" in a tag are not wildcards.
  expect(await inScope({ tags: ['office-2', 'office%'] })).toEqual([])
  const pages = [{ wiki: 'work', relPath: 'wiki/会议.md' }]
  expect(await inScope({ wiki: 'home', tags: ['Family'], pages })).toEqual(['Anna', '会议'])
})

test('only pages that have changed are indexed again', async () => {
  writePages()
  index.initSemanticOnStartup(true, 0)
  await status('ready')
  pushed.length = 0
  writePage('default', 'Cat', 'The dog barks at the postman.')
  writePage('default', 'Empty', '')
  rmSync(dataPath('wiki', 'home'), { recursive: true })
  index.scheduleSemanticIndex(0)
  index.scheduleSemanticIndex(1)
  await status('ready')
  expect(pushed[0]).toMatchObject({ phase: 'indexing', indexedFiles: 3, totalFiles: 5 })
  expect(await found('dog')).toEqual(['Cat'])
  expect(await found('Anna', 9)).not.toContain('Anna')

  // The index is still there after a restart.
  index.closeVectorIndex()
  await start()
  pushed.length = 0
  index.initSemanticOnStartup(true, 0)
  await status('ready')
  expect(await found('dog')).toEqual(['Cat'])
})

test('an interrupted download continues, and begins again when its first part is wrong', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  writePages()
  const broken = { 'Content-Length': '2257', Connection: 'close' }
  await hub.next({ path: '/store/', headers: broken, text: 'x'.repeat(1000) })
  index.initSemanticOnStartup(true, 0)
  expect((await status('error')).error).toMatch(/broke off after 1000 of 2257 bytes/)
  expect(index.semanticAvailable()).toBe(false)
  expect(await embedding.embedTexts('query', ['x'])).toBe(null)
  expect(readdirSync(dataPath('models'))).toEqual([expect.stringMatching(/^[0-9a-f]{40}\.part$/)])

  // The first part belongs to another file, so the whole file is downloaded again.
  index.setSemanticEnabled(true)
  await status('ready')
  const ranges = (await hub.asked('/store/')).map(({ headers }) => headers.range)
  expect(ranges).toEqual([undefined, 'bytes=1000-', undefined])
  const files = JSON.parse(readFileSync(dataPath('models', MANIFEST), 'utf8'))
  expect(files).toHaveLength(4)
  expect(readdirSync(dataPath('models')).sort()).toEqual([...files, MANIFEST].sort())
})

test('a model with the wrong checksum is never used', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  writePages()
  await hub.next({ path: '/store/', text: 'x'.repeat(2257) })
  index.initSemanticOnStartup(true, 0)
  expect((await status('error')).error).toMatch(/is not what the hub says it is/)
  expect(readdirSync(dataPath('models'))).toEqual([])
})

test('when the hub cannot be reached, the status says so, and an incomplete download is kept', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  writePages()
  mkdirSync(dataPath('models'), { recursive: true })
  writeFileSync(dataPath('models', 'half.part'), 'half')
  await hub.next({ path: '/', does: 'reset', times: 0 })
  index.initSemanticOnStartup(true, 0)
  expect((await status('error')).error).toMatch(/can't be fetched: 127\.0\.0\.1:\d+ does not/)
  await wait(50)
  expect(existsSync(dataPath('models', 'half.part'))).toBe(true)
  expect(await index.semanticQuery('cat', 1)).toEqual([])
})

test('damaged files of a model are downloaded again', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  writePages()
  index.initSemanticOnStartup(true, 0)
  await status('ready')
  index.closeVectorIndex()
  const network = JSON.parse(readFileSync(dataPath('models', MANIFEST), 'utf8'))[0]
  writeFileSync(dataPath('models', network), 'no model')

  await start()
  pushed.length = 0
  writePage('default', 'Cat', 'The dog barks at the postman.')
  index.initSemanticOnStartup(true, 0)
  await status('error')
  await vi.waitUntil(() => !existsSync(dataPath('models')))
  index.setSemanticEnabled(true)
  await status('ready')
  expect(await found('dog')).toEqual(['Cat'])
})

test('a damaged index is made again', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  writePages()
  index.initSemanticOnStartup(true, 0)
  await status('ready')
  index.closeVectorIndex()
  const path = dataPath('index', 'knowledge.db')
  await vi.waitUntil(() => !existsSync(`${path}-wal`))
  writeFileSync(path, readFileSync(path).fill(7, 5000))

  await start()
  pushed.length = 0
  index.initSemanticOnStartup(true, 0)
  await status('ready')
  expect(await found('cat', 9)).toHaveLength(5)
})

test('when the thread of the vectors has ended, the next question starts it again', async () => {
  writePages()
  index.initSemanticOnStartup(true, 0)
  await status('ready')
  const thread = threads.get('vector-thread')!
  thread.postMessage = () => void thread.terminate()
  await expect(found('cat')).rejects.toThrow('has ended')
  expect(await found('cat')).toEqual(['Cat'])
  expect(threads.get('vector-thread')).not.toBe(thread)
})

test('a search does not wait for a download', async () => {
  writePages()
  index.initSemanticOnStartup(true, 0)
  await status('ready')
  index.closeVectorIndex()
  rmSync(dataPath('models'), { recursive: true })

  await start()
  pushed.length = 0
  index.initSemanticOnStartup(true, 0)
  await status('ready')
  await hub.next({ path: '/Xenova/multilingual-e5-small/resolve/main/tokenizer', held: true, does: 'pass' })
  await expect(found('cat')).rejects.toThrow('still being fetched')
  await status('downloading')
  pushed.length = 0
  await hub.reset()
  await status('ready')
  expect(await found('cat')).toEqual(['Cat'])
})

test('indexing stops when it is switched off, and continues when it is switched on', async () => {
  vi.spyOn(console, 'error')
  writePages()
  index.initSemanticOnStartup(true, 0)
  await status('downloading')
  const waiting = embedding.embedTexts('query', ['x'])
  expect(index.setSemanticEnabled(false)).toMatchObject({ enabled: false, phase: 'off' })
  expect(await waiting).toBe(null)
  index.scheduleSemanticIndex(0)
  await wait(50)
  expect(pushed.at(-1)).toMatchObject({ enabled: false, phase: 'off' })

  expect(index.setSemanticEnabled(true)).toMatchObject({ enabled: true, phase: 'indexing' })
  expect(await status('ready')).toMatchObject({ indexedFiles: 5 })

  // Indexing that has only just begun stops as well.
  writePage('default', 'Cat', 'The dog barks at the postman.')
  index.setSemanticEnabled(true)
  index.setSemanticEnabled(false)
  await wait(100)
  expect(pushed.at(-1)).toMatchObject({ enabled: false, phase: 'off' })

  // A deleted page is removed from the index all the same.
  const stored = () =>
    readdirSync(dataPath('index'))
      .map((name) => readFileSync(dataPath('index', name), 'latin1'))
      .join()
  expect(stored()).toContain('Printer')
  rmSync(dataPath('wiki', 'work', 'wiki', 'Printer.md'))
  index.scheduleSemanticIndex(0)
  await expect.poll(stored).not.toContain('Printer')
  expect(stored()).toContain('Marketing')
  expect(pushed.at(-1)).toMatchObject({ enabled: false, phase: 'off' })
  expect(console.error).not.toHaveBeenCalled()
})

test('while it is switched off, an index that cannot be opened isn’t an error for the user', async () => {
  const warned = vi.spyOn(console, 'warn').mockReturnValue()
  mkdirSync(dataPath('index', 'knowledge.db'), { recursive: true })
  index.initSemanticOnStartup(false, 0)
  await expect.poll(() => warned.mock.calls.join()).toContain('may still have deleted pages')
  expect(pushed.filter(({ phase }) => phase !== 'off')).toEqual([])
})
