/*
 * Plays through the change from the small model to the large one, over several starts of the
 * program within one test. `start` loads all modules anew, so only what is on disk survives from
 * one start to the next: the marker, the failure count, the manifest and the indexes. Timers are
 * faked and moved on by hand, while the tests follow the work through the captured console lines
 * and the requests that reach the hub.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { hub } from '../../../testing/model-hub.ts'
import { dataPath } from '../../foundation/data-folder.ts'

useFreshHome()

const desktop = {
  application: { applicationFolder: '/nowhere', resourcesFolder: '/nowhere' },
  windows: { all: () => [] },
  power: { idleSeconds: () => 0 },
}

let index: typeof import('./vector-index.ts')
let embedding: typeof import('./embed.ts')

/** Starts Ombrel, and waits until its pages are indexed. */
async function start(): Promise<void> {
  // Module state such as `isRunning` and the status would otherwise outlive the start.
  // `useDesktop` is imported after this, so that it sets the desktop in the same fresh modules
  // that the index uses.
  vi.resetModules()
  const { useDesktop } = await import('../../../platform/desktop.ts')
  useDesktop(desktop as never)
  index = await import('./vector-index.ts')
  embedding = await import('./embed.ts')
  index.initSemanticOnStartup(true, 0)
  vi.advanceTimersByTime(1)
  await vi.waitUntil(index.semanticAvailable)
}

/**
 * Kept from before the timers are faked, for the one pause that must take real time.
 */
const realSetTimeout = setTimeout
const said: string[] = []
beforeEach(() => {
  said.length = 0
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation((line) => void said.push(line))
  }
  // `performance` isn't faked: the length of a rest is measured in real time, but passes only when
  // a test advances the timers.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  mkdirSync(dataPath('wiki', 'default', 'wiki'), { recursive: true })
  writeFileSync(
    dataPath('wiki', 'default', 'wiki', 'cat.md'),
    '# Cat\n\nOur cat sleeps on the sofa all day.\n',
  )
})
afterEach(() => {
  index.closeVectorIndex()
  vi.useRealTimers()
})

/** Lets some minutes pass, and waits until the log has these words. */
async function untilLogged(words: string, minutes = 1.5): Promise<void> {
  vi.advanceTimersByTime(minutes * 60_000)
  await vi.waitUntil(() => {
    // The model rests between two texts.
    vi.advanceTimersByTime(1000)
    return said.some((line) => line.includes(words))
  })
}

const asked = async () => (await hub.asked('/Xenova/bge-m3')).length

test('the large model is prepared soon after the start, and used from the next start on', async () => {
  writeFileSync(dataPath('wiki', 'default', 'wiki', 'dog.md'), '# Dog\n\nThe dog barks at the postman.\n')
  writeFileSync(dataPath('wiki', 'default', 'wiki', 'fish.md'), '# Fish\n\nThe fish says nothing.\n')
  await start()
  vi.advanceTimersByTime(80_000)
  // The upgrade hasn't begun after 80 seconds. The 90 seconds that `untilLogged` adds let it
  // start.
  expect(await asked()).toBe(0)
  expect(embedding.activeEmbedModel()).toMatchObject({ id: 'e5', dims: 384 })

  await untilLogged('bge-m3 ready')
  // A line needs ten percent more than the last one, so after the 100 of one file the other files
  // log nothing.
  expect(said).toContain('[semantic] bge-m3 download 100%')
  expect(Date.parse(readFileSync(dataPath('models', 'bge-m3.ready'), 'utf8'))).toBeGreaterThan(0)
  // The marker is written, but the running program stays with the small model and its index.
  expect(embedding.activeEmbedModel().id).toBe('e5')
  expect(index.semanticAvailable()).toBe(true)

  // What the user deletes until then goes from the new index, too.
  const prepared = () => readFileSync(dataPath('index', 'knowledge-bge-m3.db'), 'latin1')
  expect(prepared()).toContain('dog.md')
  rmSync(dataPath('wiki', 'default', 'wiki', 'dog.md'))
  index.scheduleSemanticIndex(0)
  vi.advanceTimersByTime(1)
  await vi.waitUntil(() => !prepared().includes('dog.md'))
  // So it does while the search by meaning is off, even when another page is new.
  index.setSemanticEnabled(false)
  writeFileSync(dataPath('wiki', 'default', 'wiki', 'bird.md'), '# Bird\n\nThe bird sings.\n')
  rmSync(dataPath('wiki', 'default', 'wiki', 'fish.md'))
  index.scheduleSemanticIndex(0)
  vi.advanceTimersByTime(1)
  await vi.waitUntil(() => !prepared().includes('fish.md'))
  index.closeVectorIndex()

  await start()
  expect(embedding.activeEmbedModel()).toMatchObject({ id: 'bge-m3', dims: 1024 })
  expect(await index.semanticQuery('where does the cat sleep?', 1)).toMatchObject([
    { relPath: 'wiki/cat.md' },
  ])
  // The index of the small model has been removed by now.
  expect(readdirSync(dataPath('index')).filter((name) => name.endsWith('.db'))).toEqual([
    'knowledge-bge-m3.db',
  ])
})

test('the download stops when a meeting begins, which does not count as a failure', async () => {
  await hub.next({ path: '/Xenova/bge-m3', does: 'hang' })
  await start()
  await untilLogged('shadow-downloading')
  // Makes sure that the meeting begins while a request is hanging.
  await vi.waitUntil(async () => (await asked()) === 1)
  const { setRunningWork } = await import('../../foundation/running-work.ts')
  setRunningWork({ isRecording: true })
  // Long enough for the watch, which looks every two seconds, to end the embedder.
  vi.advanceTimersByTime(10_000)
  // Gives real time to anything that would wrongly go on.
  await new Promise((resume) => realSetTimeout(resume, 50))
  expect(said.join()).not.toContain('bge-m3 ready')
  setRunningWork({ isRecording: false })
  await untilLogged('bge-m3 ready')
  // `Interrupted` skips both the warning and the failure count.
  expect(said.filter((line) => line.includes('failed'))).toEqual([])
})

test('after three failures, even in different runs of Ombrel, the files are downloaded again', async () => {
  const kept = 'a'.repeat(40)
  mkdirSync(dataPath('models'), { recursive: true })
  // Two failures from earlier runs. The first attempt here still purges nothing, as it takes
  // three.
  writeFileSync(dataPath('models', 'bge-m3.failures.json'), '{"count":2}')
  writeFileSync(
    dataPath('models', 'Xenova-bge-m3.manifest.json'),
    JSON.stringify([kept, 'other', '../index']),
  )
  for (const name of [kept, 'other']) writeFileSync(dataPath('models', name), '')
  await hub.next({ path: '/Xenova/bge-m3', status: 500 })
  await start()
  await untilLogged('retrying in 10min')
  expect(readFileSync(dataPath('models', 'bge-m3.failures.json'), 'utf8')).toBe('{"count":3}')
  // Ten minutes is the first retry delay. The second attempt finds a count of 3, purges, and
  // succeeds.
  await untilLogged('bge-m3 ready', 10)
  // Counts the entries of the manifest, not the files removed: 3, although one file is deleted.
  expect(said).toContain('[semantic] purged 3 bge-m3 cache entries for a clean retry')
  expect([kept, 'other', 'bge-m3.failures.json'].map((name) => existsSync(dataPath('models', name)))).toEqual(
    [false, true, false],
  )
})
