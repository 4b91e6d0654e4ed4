import { once } from 'node:events'
import type { IncomingMessage } from 'node:http'
import { buffer } from 'node:stream/consumers'

const STATUSES_WITHOUT_BODY = [204, 205, 304]

/** Sends a request through an HTTP proxy, or directly if none is given. */
export async function fetchThrough(proxy: string, url: string, init?: RequestInit): Promise<Response> {
  if (!proxy) return fetch(url, init)
  if (!/^https?:/.test(proxy)) throw new Error('Outside of Electron, only HTTP proxies can be used.')
  const asked = new Request(url, init)
  const { Agent, request } = await (url.startsWith('https:') ? import('node:https') : import('node:http'))
  const sent = request(url, {
    method: asked.method,
    headers: Object.fromEntries(asked.headers),
    signal: asked.signal,
    agent: new Agent({ proxyEnv: { HTTP_PROXY: proxy, HTTPS_PROXY: proxy } }),
  })
  sent.end(Buffer.from(await asked.arrayBuffer()))
  const [reply] = (await once(sent, 'response')) as [IncomingMessage]
  const { statusCode: status = 200 } = reply
  const headers = Object.entries(reply.headers).map(([name, value]): [string, string] => [
    name,
    String(value),
  ])
  const body = await buffer(reply)
  return new Response(STATUSES_WITHOUT_BODY.includes(status) ? null : body, { status, headers })
}
