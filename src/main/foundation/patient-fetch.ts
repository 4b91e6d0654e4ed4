import type { IncomingMessage } from 'node:http'
import { text } from 'node:stream/consumers'

/** How long the runtime's own fetch waits for a silent server, whatever its caller allows. */
export const FETCH_PATIENCE_MS = 300_000

/** As fetch, for answers that may take longer: `init.signal` alone ends the wait, and the reply comes whole. */
export async function patientFetch(
  url: string,
  init: RequestInit & { signal: AbortSignal },
): Promise<Response> {
  const asked = new Request(url, init)
  const body = Buffer.from(await asked.arrayBuffer())
  const options = {
    method: asked.method,
    headers: Object.fromEntries(asked.headers),
    signal: init.signal,
    // A connection of its own: the server may be closing one that is kept open.
    agent: false,
  }
  // Not loaded at the start, which waits for neither.
  const { request } = await (url.startsWith('https:') ? import('node:https') : import('node:http'))
  try {
    const reply = await new Promise<IncomingMessage>((resolve, reject) => {
      request(url, options).on('response', resolve).on('error', reject).end(body)
    })
    return new Response((await text(reply)) || null, { status: reply.statusCode })
  } catch (error) {
    init.signal.throwIfAborted()
    throw error
  }
}
