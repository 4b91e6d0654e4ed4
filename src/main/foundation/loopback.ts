import { createServer, type IncomingMessage, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'

export interface LoopbackListener {
  port: number
  /** Breaks off open connections too. */
  close(): void
}

/**
 * Starts a web server that only this machine reaches, at a port that the system picks. A failure to start rejects;
 * a later one is told to `failed`.
 */
export async function listenOnLoopback(
  answer: RequestListener,
  failed: (error: Error) => void,
): Promise<LoopbackListener> {
  const server = createServer(answer)
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(0, '127.0.0.1', () => {
      server.off('error', reject)
      resolve()
    })
  })
  server.on('error', failed)
  return {
    port: (server.address() as AddressInfo).port,
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}

/** The asked path with its query; null when it can't be parsed. */
export function requestTarget(request: IncomingMessage): URL | null {
  return URL.parse(request.url ?? '', 'http://127.0.0.1')
}
