import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type TestHub, testModelHub } from '../../../stand-ins/testing.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import type { Embedder } from './embedder.ts'
import { MODEL_BGE, MODEL_E5 } from './embedding-models.ts'

useFreshHome()

let hub: TestHub
let startEmbedder: typeof import('./embedder.ts').startEmbedder
beforeAll(async () => {
  hub = await testModelHub()
  Object.assign(process.env, hub.environment)
  ;({ startEmbedder } = await import('./embedder.ts'))
})
afterAll(() => hub.close())
beforeEach(() => hub.reset())

const heard = { downloading: vi.fn(), ended: vi.fn() }
let embedder: Embedder
afterEach(() => {
  embedder.end(new Error('the test is over'))
  vi.useRealTimers()
  vi.clearAllMocks()
})

test('each text gets its vector of length 1, whatever stands beside it', async () => {
  embedder = startEmbedder(MODEL_BGE, heard)
  const texts = ['The cat sleeps.', '会议定在星期三下午，我们先谈预算。', '', 'x'.repeat(9000)]
  const together = await embedder.embed(texts)
  expect(together.map((vector) => vector.length)).toEqual([1024, 1024, 1024, 1024])
  const likeness = (one: Float32Array, other: Float32Array) =>
    one.reduce((sum, value, at) => sum + value * other[at]!, 0)
  for (const [at, vector] of together.entries()) {
    const [alone] = await embedder.embed([texts[at]!])
    expect(likeness(vector, alone!)).toBeCloseTo(texts[at] ? 1 : likeness(vector, vector), 4)
  }
})

test('a model with vectors of another length is of no use', async () => {
  embedder = startEmbedder({ ...MODEL_E5, dims: 100 }, heard)
  await expect(embedder.embed(['text'])).rejects.toThrow('unexpected embedding dims 384')
})

test('a silent thread is given up after two minutes, and all that wait for it hear so', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await hub.next({ path: '/', does: 'hang', times: 0 })
  embedder = startEmbedder(MODEL_E5, heard)
  const first = embedder.embed(['one']).catch((error: Error) => error.message)
  vi.advanceTimersByTime(60_000)
  const second = embedder.embed(['two']).catch((error: Error) => error.message)
  vi.advanceTimersByTime(59_000)
  expect(heard.ended).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1000)
  expect(await first).toBe('embed worker did not answer within 120s')
  expect(await second).toBe('embed worker unresponsive')
  expect(heard.ended).toHaveBeenCalledOnce()
  await expect(embedder.embed(['three'])).rejects.toThrow('unresponsive')
})
