import { createHash } from 'node:crypto'
import { embeddingModel } from './model-hub/tiny-model.ts'
import { createScript } from './scripting.ts'
import { type Reply, type Request, type Server, serve } from './serving.ts'

// The hub from which Ombrel fetches the models for its search by meaning. Run it with: node stand-ins/model-hub.ts

/** The models, by the length of their vectors. */
const MODELS: Record<string, number> = { 'Xenova/multilingual-e5-small': 384, 'Xenova/bge-m3': 1024 }

/** Always the same where it can be: Ombrel keeps models under their address. */
export const HUB_PORT = 8791

export interface HubOptions {
  port?: number
  /** Lets whoever knows it tell the hub what to answer. */
  secret?: string
}

export function startModelHub({ port, secret }: HubOptions = {}): Promise<Server> {
  const stored = new Map<string, Buffer>()

  /** Large files lie in a store of their own, and the hub says what they are on the way there. */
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

/** The environment in which Ombrel fetches its models there. */
export function hubEnvironment(url: string): Record<string, string> {
  return { OMBREL_MODEL_HUB_URL: url }
}

if (import.meta.main) {
  const { OMBREL_STAND_IN_SECRET: secret, OMBREL_HUB_PORT } = process.env
  const { url } = await startModelHub({ port: Number(OMBREL_HUB_PORT ?? HUB_PORT), secret })
  console.log(`Model hub: ${url}`)
}
