// Turns texts into vectors of length 1 that lie near each other when the texts mean the same.

import { readFile } from 'node:fs/promises'
import { Tokenizer } from '@huggingface/tokenizers'
import { env, InferenceSession, Tensor } from 'onnxruntime-web/wasm'

export interface Vectors {
  dims: number
  /** One vector after the other. */
  data: Float32Array<ArrayBuffer>
}

export interface ModelPaths {
  network: string
  tokenizer: string
  limits: string
}

/** `runtime` is the WebAssembly program that runs the network. */
export async function loadModel(
  paths: ModelPaths,
  runtime: Uint8Array<ArrayBuffer>,
): Promise<(texts: string[]) => Promise<Vectors>> {
  env.wasm.numThreads = 1
  // Given to it, it looks for nothing beside its script or on the network.
  env.wasm.wasmBinary = runtime
  const limits = JSON.parse(await readFile(paths.limits, 'utf8'))
  const tokenizer = new Tokenizer(JSON.parse(await readFile(paths.tokenizer, 'utf8')), limits)
  const session = await InferenceSession.create(await readFile(paths.network))
  const padding = tokenizer.token_to_id(limits.pad_token ?? '<pad>') ?? 0
  // Some models give a length without end.
  const longest = Math.min(limits.model_max_length ?? 512, 8192)

  return async (texts) => {
    const rows = texts.map((text) => shortened(tokenizer.encode(text).ids, longest))
    const length = Math.max(...rows.map((row) => row.length))
    const inputs: Record<string, Tensor> = {
      input_ids: tensorOf(rows, length, (row, at) => row[at] ?? padding),
      attention_mask: tensorOf(rows, length, (row, at) => (at < row.length ? 1 : 0)),
      token_type_ids: tensorOf(rows, length, () => 0),
    }
    const outputs = await session.run(
      Object.fromEntries(session.inputNames.map((name) => [name, inputs[name]!])),
    )
    const tokens = (outputs.last_hidden_state ?? outputs.token_embeddings)!
    return meanOfTokens(tokens.data as Float32Array, rows, length, tokens.dims[2]!)
  }
}

/** The last token ends the text, so it stays. */
function shortened(ids: number[], longest: number): number[] {
  return ids.length > longest ? [...ids.slice(0, longest - 1), ids.at(-1)!] : ids
}

function tensorOf(rows: number[][], length: number, valueAt: (row: number[], at: number) => number): Tensor {
  const values = rows.flatMap((row) => Array.from({ length }, (_, at) => BigInt(valueAt(row, at))))
  return new Tensor('int64', BigInt64Array.from(values), [rows.length, length])
}

function meanOfTokens(tokens: Float32Array, rows: number[][], length: number, dims: number): Vectors {
  const data = new Float32Array(rows.length * dims)
  rows.forEach((row, index) => {
    const vector = data.subarray(index * dims, (index + 1) * dims)
    for (let at = 0; at < row.length; at++) {
      const start = (index * length + at) * dims
      for (let dim = 0; dim < dims; dim++) vector[dim]! += tokens[start + dim]!
    }
    const size = Math.sqrt(vector.reduce((sum, value) => sum + value * value, 0)) || 1
    for (let dim = 0; dim < dims; dim++) vector[dim]! /= size
  })
  return { dims, data }
}
