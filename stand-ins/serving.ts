// The web server of the stand-ins. It has a table of routes, and can only be reached from this machine.

import {
  createServer,
  type Server as HttpServer,
  type IncomingHttpHeaders,
  type IncomingMessage,
  type ServerResponse,
} from 'node:http'
import type { AddressInfo } from 'node:net'

const MAX_BODY_BYTES = 64 * 1024 * 1024

export interface Request {
  method: string
  path: string
  query: URLSearchParams
  headers: IncomingHttpHeaders
  body: Buffer
  /** The body if it is a JSON record; empty for anything else. */
  fields: Record<string, unknown>
}

export interface Reply {
  status?: number
  headers?: Record<string, string>
  body?: string | Buffer
  /** For a reply that is a stream of events: starts to send them, and returns a function that stops this. */
  events?: (send: (event: unknown) => void, end: () => void) => () => void
}

/**
 * The answers by method and path, as in "GET /v1/org/members/(.+)". The path is a regular expression, whose groups are passed
 * on.
 */
export type Routes = Record<string, (request: Request, ...parts: string[]) => Reply | Promise<Reply>>

/** Gets each request before the routes, and can answer it. Returns "taken" if no answer must be sent. */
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
  // A language model may need long for its answer. The caller has its own time limit.
  server.requestTimeout = 0
  // Open connections are never closed here, but by the caller. Otherwise an idle one could be closed at the moment when
  // the caller sends the next request.
  server.keepAliveTimeout = 0
  return listenHere(server, port)
}

/** Starts a server that can only be reached from this machine. With port 0, any free one is taken. */
export async function listenHere(server: HttpServer, port: number): Promise<Server> {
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

// Only programs and the pages of this server itself get an answer. A request from another site has that site as its origin, or
// its name as the host, if the site has given its own name the address 127.0.0.1.
function isFromHere({ headers }: IncomingMessage): boolean {
  const { host = '', origin } = headers
  return /^(?:127\.0\.0\.1|localhost)(?::\d+)?$/.test(host) && (!origin || origin === `http://${host}`)
}

async function read(incoming: IncomingMessage): Promise<Request> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of incoming as AsyncIterable<Buffer>) {
    size += chunk.length
    // The rest of a request that is too large is read and ignored. If the connection were closed, the caller wouldn't learn
    // the reason.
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
