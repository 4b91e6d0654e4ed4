import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

// What both servers of the stand-ins share: a table of paths, and nobody but this machine reaches them.

const MAX_BODY_BYTES = 64 * 1024 * 1024

export interface Request {
  method: string
  path: string
  query: URLSearchParams
  headers: IncomingHttpHeaders
  body: Buffer
  /** The body as a JSON record; anything else counts as an empty one. */
  fields: Record<string, unknown>
}

export interface Reply {
  status?: number
  headers?: Record<string, string>
  body?: string | Buffer
  /** An event stream in place of a body: starts sending and answers how to stop. */
  events?: (send: (event: unknown) => void, end: () => void) => () => void
}

/** Paths as regular expressions behind the method ("GET /v1/org/members/(.+)"); the groups are handed on. */
export type Routes = Record<string, (request: Request, ...parts: string[]) => Reply | Promise<Reply>>

/** Sees a request before the routes do and may answer it, or keep it waiting. */
export type Gatekeeper = (request: Request, response: ServerResponse) => Promise<Reply | 'taken' | null>

export interface Server {
  url: string
  close(): Promise<void>
}

export function json(value: unknown, status = 200): Reply {
  return { status, headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(value) }
}

export function html(page: string, status = 200): Reply {
  return { status, headers: { 'Content-Type': 'text/html; charset=utf-8' }, body: page }
}

export async function serve(routes: Routes, gatekeeper: Gatekeeper, port = 0): Promise<Server> {
  const table = Object.entries(routes).map(([key, answer]) => {
    const [method = '', path = ''] = key.split(' ')
    return { method, path: new RegExp(`^${path}$`), answer }
  })

  async function answer(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    if (!isFromHere(incoming)) return write(response, json({ error: 'not from here' }, 403))
    const request = await read(incoming).catch((error: Error) => error)
    if (request instanceof Error) return write(response, json({ error: request.message }, 400))
    const early = await gatekeeper(request, response)
    if (early === 'taken') return
    if (early) return write(response, early)
    for (const route of table) {
      const match = route.method === request.method && route.path.exec(request.path)
      if (match) return write(response, await route.answer(request, ...match.slice(1)))
    }
    write(
      response,
      json({ error: 'not found', message: `There is no ${request.method} ${request.path} here.` }, 404),
    )
  }

  const server = createServer((incoming, response) => {
    answer(incoming, response).catch((error: Error) => {
      console.error(`${incoming.method} ${incoming.url}:`, error)
      if (response.headersSent) response.destroy()
      else write(response, json({ error: 'failed', message: error.message }, 500))
    })
  })
  // Long answers of a model pass through here; the caller's own time-out decides.
  server.requestTimeout = 0
  // Whoever asks ends the connections that are kept open. To close an idle one here would break off the request that a busy
  // machine sends on it at that moment.
  server.keepAliveTimeout = 0
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}

// Only programs and the pages of this very server get an answer. A page elsewhere names itself as the origin, or points
// a name of its own at 127.0.0.1; its requests then carry that name.
function isFromHere({ headers }: IncomingMessage): boolean {
  const { host = '', origin } = headers
  return /^(?:127\.0\.0\.1|localhost)(?::\d+)?$/.test(host) && (!origin || origin === `http://${host}`)
}

async function read(incoming: IncomingMessage): Promise<Request> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of incoming as AsyncIterable<Buffer>) {
    size += chunk.length
    // What is too much is read and dropped: a caller whose connection breaks off never learns why.
    if (size <= MAX_BODY_BYTES) chunks.push(chunk)
  }
  if (size > MAX_BODY_BYTES) throw new Error('The request is too large.')
  const body = Buffer.concat(chunks)
  const address = new URL(incoming.url ?? '/', 'http://127.0.0.1')
  return {
    method: incoming.method ?? 'GET',
    path: decodeURIComponent(address.pathname),
    query: address.searchParams,
    headers: incoming.headers,
    body,
    fields: asRecord(body),
  }
}

function asRecord(body: Buffer): Record<string, unknown> {
  if (body[0] !== 0x7b) return {}
  try {
    return JSON.parse(body.toString('utf8'))
  } catch {
    return {}
  }
}

function write(response: ServerResponse, reply: Reply): void {
  if (!reply.events) {
    response.writeHead(reply.status ?? 200, { 'Cache-Control': 'no-store', ...reply.headers })
    response.end(reply.body ?? '')
    return
  }
  response.writeHead(200, { 'Content-Type': 'text/event-stream', 'Cache-Control': 'no-store' })
  response.flushHeaders()
  const stop = reply.events(
    (event) => response.write(`data: ${JSON.stringify(event)}\n\n`),
    () => response.end(),
  )
  response.on('close', stop)
}
