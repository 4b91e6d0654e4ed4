import { once } from 'node:events'
import { createServer, type IncomingMessage, type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'

export interface LoopbackListener {
  port: number
  /** Stops the server and closes its open connections. */
  close(): void
}

/** With this number, the system chooses a free port. */
const ANY_PORT = 0

const OPTIONS = {
  // No program on the same machine takes longer to send a request.
  headersTimeout: 5000,
  requestTimeout: 15_000,
  // Requests without a host reach `isOwnName`, which refuses them like those with a wrong one.
  requireHostHeader: false,
}

interface LoopbackOptions {
  /** Answers requests for any name other than this machine's. By default, they only get status 403. */
  refuse?: RequestListener
  /**
   * The ports to try first, in this order, for peers that know only these. When all are taken, the system chooses one.
   */
  ports?: readonly number[]
}

/**
 * Starts a web server that only programs on this machine can reach. Rejects when it can't start; later errors are
 * passed to `failed`.
 */
export async function listenOnLoopback(
  answer: RequestListener,
  failed: (error: Error) => void,
  { refuse = (_, response) => response.writeHead(403).end(), ports = [] }: LoopbackOptions = {},
): Promise<LoopbackListener> {
  const server = createServer(OPTIONS, (request, response) => {
    if (isOwnName(request.headers.host)) answer(request, response)
    else refuse(request, response)
  })
  await listen(server, [...ports, ANY_PORT])
  server.on('error', failed)
  return {
    port: (server.address() as AddressInfo).port,
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}

async function listen(server: Server, [port, ...others]: number[]): Promise<void> {
  try {
    server.listen(port, '127.0.0.1')
    await once(server, 'listening')
  } catch (error) {
    if (others.length === 0) throw error
    await listen(server, others)
  }
}

/**
 * Only requests for this machine's own names are answered. A web site could otherwise let its name lead to this
 * machine, and the browser would treat this server as a part of that site.
 */
function isOwnName(host = ''): boolean {
  return /^(?:127\.0\.0\.1|localhost)(?::\d+)?$/i.test(host)
}

/** Returns the requested path and query as a URL; null when they can't be parsed. */
export function requestTarget(request: IncomingMessage): URL | null {
  return URL.parse(request.url ?? '', 'http://127.0.0.1')
}

/** Returns null when the body has more bytes than `most`, or when the connection breaks off. */
export async function readBody(request: IncomingMessage, most: number): Promise<string | null> {
  const chunks: Buffer[] = []
  let size = 0
  try {
    for await (const chunk of request as AsyncIterable<Buffer>) {
      size += chunk.length
      // The rest of a body that is too large is read and dropped: a client whose connection was closed instead would
      // never see the reply that tells it why.
      if (size <= most) chunks.push(chunk)
    }
  } catch {
    return null
  }
  return size > most ? null : Buffer.concat(chunks).toString('utf8')
}
