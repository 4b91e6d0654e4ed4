import { once } from 'node:events'
import { createServer, type IncomingMessage, type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'

export interface LoopbackListener {
  port: number
  /** Breaks off open connections too. */
  close(): void
}

/** The system picks one that is free. */
const ANY_PORT = 0

const OPTIONS = {
  // A program on the same machine needs no longer to say what it wants.
  headersTimeout: 5000,
  requestTimeout: 15_000,
  // Who names no host is refused as those are who name another.
  requireHostHeader: false,
}

interface LoopbackOptions {
  /** Answers whoever asks for another name than this machine's. */
  refuse?: RequestListener
  /** Tried in this order, for peers that know only these; when all are taken, the system picks one. */
  ports?: readonly number[]
}

/**
 * Starts a web server that only this machine reaches, under its own name. A failure to start rejects; a later one is told
 * to `failed`.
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

/** A web site may lead a name of its own to this machine: the browser then takes what answers here for that site. */
function isOwnName(host = ''): boolean {
  return /^(?:127\.0\.0\.1|localhost)(?::\d+)?$/i.test(host)
}

/** The asked path with its query; null when it can't be parsed. */
export function requestTarget(request: IncomingMessage): URL | null {
  return URL.parse(request.url ?? '', 'http://127.0.0.1')
}

/** Null when the body has more bytes than `most`, or breaks off. */
export async function readBody(request: IncomingMessage, most: number): Promise<string | null> {
  const chunks: Buffer[] = []
  let size = 0
  try {
    for await (const chunk of request as AsyncIterable<Buffer>) {
      size += chunk.length
      // What is too much is read and dropped: whoever's connection breaks off never learns why.
      if (size <= most) chunks.push(chunk)
    }
  } catch {
    return null
  }
  return size > most ? null : Buffer.concat(chunks).toString('utf8')
}
