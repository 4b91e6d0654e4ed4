// The thread that turns texts into vectors. It loads the model for the first text, and handles one text after the other.

import { existsSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { parentPort, workerData } from 'node:worker_threads'
import { errMsg } from '../../../shared/text.ts'
import { loadModel } from './embedding-model.ts'
import type { EmbedModel } from './embedding-models.ts'
import { modelFile } from './model-files.ts'

export interface EmbedRequest {
  id: number
  text: string
}

export type EmbedReply =
  | { id: number; ok: true; vector: Float32Array }
  /** `init`: the model couldn't be loaded. `isDamaged`: this happened although all its files were downloaded. */
  | { id: number; ok: false; error: string; init?: boolean; isDamaged?: boolean }
  /** How much of a file has been downloaded, in percent. */
  | { type: 'download'; progress: number; file: string }

export type EmbedderOrder = Pick<EmbedModel, 'repository' | 'pooling'>

const { repository, pooling } = workerData as EmbedderOrder
const port = parentPort!
const say = (reply: EmbedReply, handedOver: ArrayBuffer[] = []) => port.postMessage(reply, handedOver)

let model: ReturnType<typeof load> | null = null
let last = Promise.resolve()

port.on('message', (request: EmbedRequest) => {
  last = last.then(() => answer(request))
})

async function answer({ id, text }: EmbedRequest): Promise<void> {
  let embed: Awaited<NonNullable<typeof model>>
  try {
    model ??= load()
    embed = await model
  } catch (error) {
    // The next request tries again.
    model = null
    return say({ id, ok: false, error: errMsg(error), init: true, isDamaged: error instanceof DamagedModel })
  }
  try {
    const vector = await embed(text)
    say({ id, ok: true, vector }, [vector.buffer])
  } catch (error) {
    say({ id, ok: false, error: errMsg(error) })
  }
}

/** All files of the model were downloaded, but it can't be loaded from them. */
class DamagedModel extends Error {}

async function load() {
  const runtime = readFileSync(runtimePath())
  const paths = await fetchFiles()
  return loadModel(paths, runtime, pooling).catch((error) => {
    throw new DamagedModel(errMsg(error))
  })
}

/** Downloads missing files. The network comes first: it is by far the largest file, so users see its progress. */
async function fetchFiles() {
  const fetched = (file: string, options?: { needed: boolean }) =>
    modelFile(repository, file, (progress) => say({ type: 'download', progress, file }), options)
  return {
    network: await fetched('onnx/model_quantized.onnx'),
    tokenizer: await fetched('tokenizer.json'),
    limits: await fetched('tokenizer_config.json'),
    // The model works without this file, which not every hub has.
    pooling: await fetched('1_Pooling/config.json', { needed: false }).catch(() => null),
  }
}

/** Returns the path of the runtime. A build puts it beside this script. */
function runtimePath(): string {
  const name = 'ort-wasm-simd-threaded.wasm'
  const built = join(import.meta.dirname, name)
  return existsSync(built) ? built : createRequire(import.meta.url).resolve(`onnxruntime-web/${name}`)
}
