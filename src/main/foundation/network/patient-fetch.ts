import type { IncomingMessage } from 'node:http'

/** The runtime's own `fetch` gives up on a silent server after this time, whatever its caller allows. */
export const FETCH_PATIENCE_MS = 300_000

const STATUSES_WITHOUT_BODY = [204, 205, 304]

/** Works like `fetch`, but waits for a silent server until `init.signal` ends it. */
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
  // Loaded only now, since the start of the application needs neither.
  const { request } = await (url.startsWith('https:') ? import('node:https') : import('node:http'))
  try {
    const reply = await new Promise<IncomingMessage>((resolve, reject) => {
      request(url, options).on('response', resolve).on('error', reject).end(body)
    })
    const { statusCode: status = 200 } = reply
    const headers = Object.entries(reply.headers).map(([name, value]): [string, string] => [
      name,
      String(value),
    ])
    if (!STATUSES_WITHOUT_BODY.includes(status)) {
      return new Response(ReadableStream.from(asItComes(reply, init.signal)), { status, headers })
    }
    reply.resume()
    return new Response(null, { status, headers })
  } catch (error) {
    init.signal.throwIfAborted()
    throw error
  }
}

async function* asItComes(reply: IncomingMessage, signal: AbortSignal): AsyncGenerator<Uint8Array> {
  try {
    yield* reply
  } catch (error) {
    signal.throwIfAborted()
    throw error
  }
}
