/*
 * Fetches the network file of the small model through `modelFile` from a local hub whose next
 * answers a test can set. The tests prepare a partial or empty file, or a hub that misbehaves, and
 * then check the stored bytes or the error message.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { afterEach, expect, test, vi } from 'vitest'
import { embeddingModel } from '../../../../stand-ins/model-hub/tiny-model.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { hub } from '../../../testing/model-hub.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { MODEL_E5 } from './embedding-models.ts'
import { modelFile } from './model-files.ts'

useFreshHome()

const NETWORK = 'onnx/model_quantized.onnx'
const network = embeddingModel(384)[NETWORK]!

afterEach(() => void vi.useRealTimers())

const fetched = () => modelFile(MODEL_E5.repository, NETWORK, () => {})

test('the whole file is stored when the server sends it instead of the missing end', async () => {
  const address = `${hub.url}/${MODEL_E5.repository}/resolve/main/${NETWORK}`
  const kept = createHash('sha1').update(address).digest('hex')
  mkdirSync(dataPath('models'), { recursive: true })
  // `download` finds these 1000 bytes under the name it would use itself, and asks only for the
  // rest.
  writeFileSync(dataPath('models', `${kept}.part`), network.subarray(0, 1000))
  // Status 200 instead of 206 means that the body starts at byte 0. Appending it would make the
  // file 1000 bytes too long.
  await hub.next({ path: '/store/', status: 200, base64: network.toString('base64') })
  expect(readFileSync(await fetched()).equals(network)).toBe(true)
  expect(await hub.asked('/store/')).toMatchObject([{ headers: { range: 'bytes=1000-' } }])
})

test('a file that a power cut has emptied is fetched again', async () => {
  const path = await fetched()
  writeFileSync(path, '')
  expect(readFileSync(await fetched()).equals(network)).toBe(true)
})

test('the login page of a public network is not stored as a model', async () => {
  const headers = { 'Content-Type': 'text/html; charset=utf-8' }
  await hub.next({ path: '/', times: 0, headers, text: '<h1>Please log in</h1>' })
  await expect(fetched()).rejects.toThrow(/127\.0\.0\.1:\d+ answers with a web page/)
  // The first HEAD request already fails, so there is neither a partial file nor a manifest.
  expect(readdirSync(dataPath('models'))).toEqual([])
})

test('the error names a hub that does not answer', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await hub.next({ path: '/', does: 'hang', times: 0 })
  // The expectation is attached before the time passes, so the rejection never goes unhandled.
  const failed = expect(fetched()).rejects.toThrow(/127\.0\.0\.1:\d+ does not answer \(30 seconds\)/)
  await vi.waitUntil(async () => (await hub.asked('/')).length > 0)
  // The abort reason has no `cause`, so its message, "30 seconds", ends up in the brackets.
  vi.advanceTimersByTime(30_000)
  await failed
})
