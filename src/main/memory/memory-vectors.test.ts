/*
 * Checks how vectors follow the memories, by watching the file in which they are stored. Saving or
 * deleting a memory sets off `memoriesChanged`, which schedules a pass in the background, so the
 * tests can't await the result and poll the file instead. The module keeps its loaded vectors
 * between passes and reads the file again only for another path, so a test that needs stored
 * vectors writes them before its first save.
 */
import { isDeepStrictEqual } from 'node:util'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import '../../testing/model-hub.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { embed } from '../search/meaning/embed.ts'
import { closeVectorIndex, setSemanticEnabled } from '../search/meaning/vector-index.ts'
import { deleteMemory, saveMemory } from './change-memories.ts'
import { memoriesChanged } from './memories.ts'
import { scheduleVectorUpdate } from './memory-vectors.ts'

useFreshHome()
useBareDesktop({
  application: { version: '1.2.3', applicationFolder: '/nowhere', resourcesFolder: '/nowhere' },
  windows: { all: () => [] },
})
const disconnect = memoriesChanged.on(scheduleVectorUpdate)
beforeEach(() => {
  setSemanticEnabled(true)
})
afterEach(closeVectorIndex)
afterAll(disconnect)

const stored = () => JSON.parse(readData('memory/.vectors.json'))
const hashes = () =>
  Object.fromEntries(
    Object.entries(stored().items).map(([name, item]) => [name, (item as { hash: string }).hash]),
  )
/**
 * The check is repeated until it stops throwing, so a file that doesn't exist yet only costs
 * another try. The time has to cover the quiet 1.5 seconds and the making of the vectors.
 */
const once = (check: () => void) => vi.waitFor(check, { timeout: 30_000 })

test('vectors are made for new memories, renewed for changed ones and deleted with them', async () => {
  await saveMemory({
    name: 'marketing-budget',
    description: 'The budget for marketing',
    body: '40,000 euros',
  })
  await saveMemory({ name: 'cat', description: 'The cat sleeps on the sofa' })
  await once(() => expect(Object.keys(hashes()).sort()).toEqual(['cat', 'marketing-budget']))
  expect(stored()).toMatchObject({ model: 'e5', dims: 384 })

  const question = await embed('query', 'How much money can we spend on marketing?')
  // A new copy of the module has nothing loaded, so its vectors must come from the file.
  vi.resetModules()
  const afterRestart = await import('./memory-vectors.ts')
  const vectors = await afterRestart.memoryVectors()
  const likeness = (name: string) =>
    vectors.get(name)!.vector.reduce((sum, value, at) => sum + value * question[at]!, 0)
  expect(likeness('marketing-budget')).toBeGreaterThan(likeness('cat'))

  const before = hashes()
  // The topic isn't part of `memoryText` and the description is the same. The hash changes because
  // the body is gone.
  await saveMemory({ name: 'marketing-budget', description: 'The budget for marketing', topic: 'work' })
  await deleteMemory('cat')
  await once(() => expect(Object.keys(hashes())).toEqual(['marketing-budget']))
  // The vectors of deleted memories are removed first, since a model may still have to be downloaded.
  await once(() => expect(hashes()['marketing-budget']).not.toBe(before['marketing-budget']))
})

/**
 * Zeros and a one pass through `Float32Array` and the rounding to six digits unchanged, so a kept
 * vector is exactly equal.
 */
const VECTOR = Array.from({ length: 384 }, (_, at) => (at === 7 ? 1 : 0))

test.each([
  ['e5', true],
  ['bge-m3', false],
])('stored vectors of the model %s are kept: %s', async (model, areKept) => {
  // The first digits of the SHA-1 of "likes tea (oolong): Tea\nNo sugar."
  const items = { 'likes-tea': { hash: '1f9634f32df2e56c', vec: VECTOR } }
  writeData('memory/.vectors.json', { model, dims: 384, items })
  await saveMemory({ name: 'likes-tea', description: 'Tea', aliases: ['oolong'], body: 'No sugar.' })
  // This one has no vector yet, so a pass must write the file. Otherwise the wait could end with
  // the file that the test itself wrote.
  await saveMemory({ name: 'other' })
  await once(() => expect(Object.keys(hashes()).sort()).toEqual(['likes-tea', 'other']))
  expect(isDeepStrictEqual(stored().items['likes-tea'].vec, VECTOR)).toBe(areKept)
})

test('without a model, deleted memories lose their vectors, and new ones get theirs once there is one', async () => {
  const items = { deleted: { hash: '1f9634f32df2e56c', vec: VECTOR } }
  writeData('memory/.vectors.json', { model: 'e5', dims: 384, items })
  setSemanticEnabled(false)
  await saveMemory({ name: 'x' })
  await once(() => expect(hashes()).toEqual({}))
  setSemanticEnabled(true)
  // A pass compares all memories with the stored hashes, so this save also brings the vector that
  // "x" had to go without.
  await saveMemory({ name: 'y' })
  await once(() => expect(Object.keys(hashes()).sort()).toEqual(['x', 'y']))
})
