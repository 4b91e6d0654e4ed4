import { isDeepStrictEqual } from 'node:util'
import { afterEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { hub } from '../../../testing/model-hub.ts'
import { type Embedder, startEmbedder } from './embedder.ts'
import { MODEL_BGE, MODEL_E5 } from './embedding-models.ts'

useFreshHome()

const heard = { downloading: vi.fn(), ended: vi.fn() }
let embedder: Embedder
afterEach(() => {
  embedder.end(new Error('the test is over'))
  vi.useRealTimers()
  vi.clearAllMocks()
})

test('each text gets its vector of length 1, however long it is', async () => {
  embedder = startEmbedder(MODEL_BGE, heard)
  const texts = ['The cat sleeps.', '会议定在星期三下午，我们先谈预算。', '', 'x'.repeat(3000)]
  const vectors = await Promise.all(texts.map(embedder.embed))
  const size = (vector: Float32Array) => vector.reduce((sum, value) => sum + value * value, 0)
  expect(vectors.map((vector) => [vector.length, Math.round(1000 * size(vector))])).toEqual([
    [1024, 1000],
    [1024, 1000],
    [1024, 0],
    [1024, 1000],
  ])
})

test.each([
  ['says so', { json: { pooling_mode_cls_token: true, pooling_mode_mean_tokens: false } }, MODEL_E5, true],
  ['is known for it', { status: 404 }, MODEL_BGE, true],
  ['is known for another way', { status: 404 }, MODEL_E5, false],
])('the first token stands for a text where the model %s', async (_, answer, model, isFirst) => {
  await hub.next({ path: `/${model.repository}/resolve/main/1_Pooling`, times: 0, ...answer })
  embedder = startEmbedder(model, heard)
  // The tiny model makes the vector of a token out of it and its neighbours.
  const [one, other] = await Promise.all(['Cat', 'Car'].map(embedder.embed))
  expect(isDeepStrictEqual(one, other)).toBe(isFirst)

  // All files have been downloaded, so the next start doesn't ask the hub.
  const asked = (await hub.asked('/')).length
  embedder.end(new Error('the next start'))
  embedder = startEmbedder(model, heard)
  expect(await embedder.embed('Cat')).toEqual(one)
  expect(await hub.asked('/')).toHaveLength(asked)
})

test('a vector of the wrong length is refused', async () => {
  embedder = startEmbedder({ ...MODEL_E5, dims: 100 }, heard)
  await expect(embedder.embed('text')).rejects.toThrow('unexpected embedding dims 384')
})

test('a thread that does not answer for two minutes is ended, and all waiting calls fail', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  await hub.next({ path: '/', does: 'hang', times: 0 })
  embedder = startEmbedder(MODEL_E5, heard)
  const first = embedder.embed('one').catch((error: Error) => error.message)
  // The computer sleeps during the night, and so does the thread.
  vi.setSystemTime(Date.now() + 8 * 3_600_000)
  vi.advanceTimersByTime(120_000)
  expect(heard.ended).not.toHaveBeenCalled()
  vi.advanceTimersByTime(60_000)
  const second = embedder.embed('two').catch((error: Error) => error.message)
  vi.advanceTimersByTime(59_000)
  expect(heard.ended).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1000)
  expect(await first).toBe('embed worker did not answer within 120s')
  expect(await second).toBe('embed worker unresponsive')
  expect(heard.ended).toHaveBeenCalledOnce()
  await expect(embedder.embed('three')).rejects.toThrow('unresponsive')
})
