// The stand-in for the hub from which Ombrel downloads the models for its search by meaning. It can be started alone with:
// npx node stand-ins/model-hub.ts

import { createHash } from 'node:crypto'
import { embeddingModel } from './model-hub/tiny-model.ts'
import { createScript } from './scripting.ts'
import { type Reply, type Request, type Server, serve } from './serving.ts'

/** The models with the length of their vectors. */
const MODELS: Record<string, number> = { 'Xenova/multilingual-e5-small': 384, 'Xenova/bge-m3': 1024 }

/** The port stays the same if it is free, because Ombrel stores the models by their address. */
export const HUB_PORT = 8791

export interface HubOptions {
  port?: number
  /** Tests that know this secret can set the hub's answers. */
  secret?: string
}

export function startModelHub({ port, secret }: HubOptions = {}): Promise<Server> {
  const stored = new Map<string, Buffer>()

  /** Answers the request for a file. As on the real hub, a large file is at another address, to which the answer leads. */
  function file(_: Request, repository = '', name = ''): Reply {
    const dims = MODELS[repository]
    const body = dims && embeddingModel(dims)[name]
    if (!body) return { status: 404 }
    const size = String(body.length)
    if (!name.endsWith('.onnx')) {
      const gitName = createHash('sha1').update(`blob ${size}\0`).update(body).digest('hex')
      return { headers: { ETag: `"${gitName}"`, 'Content-Length': size }, body }
    }
    const sha256 = createHash('sha256').update(body).digest('hex')
    stored.set(sha256, body)
    const headers = { Location: `/store/${sha256}`, 'X-Linked-Size': size, 'X-Linked-Etag': `"${sha256}"` }
    return { status: 302, headers }
  }

  function storedFile({ headers }: Request, sha256 = ''): Reply {
    const body = stored.get(sha256)
    if (!body) return { status: 404 }
    const start = Number(/^bytes=(\d+)-$/.exec(headers.range ?? '')?.[1] ?? 0)
    if (start === 0) return { body }
    const range = `bytes ${start}-${body.length - 1}/${body.length}`
    return { status: 206, headers: { 'Content-Range': range }, body: body.subarray(start) }
  }

  const routes = {
    'HEAD /([^/]+/[^/]+)/resolve/main/(.+)': file,
    'GET /([^/]+/[^/]+)/resolve/main/(.+)': file,
    'GET /store/(.+)': storedFile,
  }
  return serve(routes, createScript(secret), port)
}

/** The environment variables with which Ombrel downloads its models from this hub. */
export function hubEnvironment(url: string): Record<string, string> {
  return { OMBREL_MODEL_HUB_URL: url }
}

if (import.meta.main) {
  const { OMBREL_STAND_IN_SECRET: secret, OMBREL_HUB_PORT } = process.env
  const { url } = await startModelHub({ port: Number(OMBREL_HUB_PORT ?? HUB_PORT), secret })
  console.log(`Model hub: ${url}`)
}
