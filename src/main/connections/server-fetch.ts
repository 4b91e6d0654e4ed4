// The requests to a tool server that has an address, and to the server where the user signs in to it.

import type { FetchLike } from '@modelcontextprotocol/sdk/shared/transport.js'
import { delay } from '../foundation/delay.ts'
import type { FloodLimit } from './flood-limit.ts'
import { valueCounter } from './flood-limit.ts'
import { httpError } from './protocol-library.ts'
import type { McpServerConfig } from './server-list.ts'
import type { StoredProvider } from './sign-in-provider.ts'

/** A server may close its stream of events at once and ask for another, again and again. */
const BETWEEN_STREAMS_MS = 1000
/** For this long, a second request to refresh the same tokens gets the answer to the first. */
const REFRESH_SHARED_MS = 5000
const REFRESH_LIMIT_MS = 20_000
/** A list of messages is read in one go. Ombrel sends no lists, so no server needs a long one for its answer. */
const LONGEST_LIST = 100_000

/** The library follows a redirect only on the same host, since others would get the user's key and what the call says. */
export function serverFetch(
  { url = '', headers = {} }: McpServerConfig,
  limit: FloodLimit,
  provider?: StoredProvider,
): FetchLike {
  const { origin, protocol } = new URL(url)
  let nextStreamAt = 0

  async function streamsTurn(): Promise<void> {
    const wait = nextStreamAt - Date.now()
    nextStreamAt = Math.max(nextStreamAt, Date.now()) + BETWEEN_STREAMS_MS
    if (wait > 0) await delay(wait)
  }

  return async (target, init = {}) => {
    const { origin: asked, protocol: spoken } = new URL(target)
    // A server on the internet can't send Ombrel's requests into the user's own network, nor tokens over plain http.
    if (protocol === 'https:' && spoken !== 'https:')
      throw new Error('The sign-in of this server is not secure.')
    const refreshToken = tokenToRefresh(init.body)
    if (refreshToken) {
      const signal = AbortSignal.timeout(REFRESH_LIMIT_MS)
      const ask = async () => withinLimit(await fetch(target, { ...init, signal }), limit)
      return refreshed(`${target} ${refreshToken}`, provider, ask)
    }
    // The user's headers may hold a key, which is meant for the server alone.
    if (asked !== origin) return withinLimit(await fetch(target, init), limit)
    const sent = new Headers(init.headers)
    for (const [name, value] of Object.entries(headers)) if (!sent.has(name)) sent.set(name, value)
    if (sent.get('accept') === 'text/event-stream') await streamsTurn()
    const response = await fetch(target, { ...init, headers: sent })
    const newer = response.status === 401 && (await newerToken(sent, provider))
    if (!newer) return withinLimit(response, limit)
    await response.body?.cancel()
    sent.set('authorization', newer)
    return withinLimit(await fetch(target, { ...init, headers: sent }), limit)
  }
}

/** Returns the current token if another call has refreshed it since this request was sent. */
async function newerToken(sent: Headers, provider?: StoredProvider): Promise<string | null> {
  const used = sent.get('authorization')
  const tokens = used?.startsWith('Bearer ') && (await provider?.tokens())
  const current = tokens && `Bearer ${tokens.access_token}`
  return current && current !== used ? current : null
}

function withinLimit(response: Response, limit: FloodLimit): Response {
  // The length of a compressed answer says nothing: a few kilobytes can become gigabytes.
  const isCompressed = response.headers.has('content-encoding')
  const length = isCompressed ? 0 : Number(response.headers.get('content-length'))
  if (!response.body || (length > 0 && length <= LONGEST_LIST && limit.allows(length))) return response
  const countValues = valueCounter()
  let received = 0
  let first: string | undefined
  const counted = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, stream) {
      received += chunk.length
      first ??= new TextDecoder().decode(chunk).trimStart()[0]
      const isLongList = first === '[' && received > LONGEST_LIST
      if (limit.allows(chunk.length, countValues(chunk)) && !isLongList) stream.enqueue(chunk)
      else stream.error(new Error('The answer is far too long.'))
    },
  })
  const { status, statusText, headers, url } = response
  const limited = new Response(response.body.pipeThrough(counted), { status, statusText, headers })
  // The library needs it to say where a redirect leads.
  return Object.defineProperty(limited, 'url', { value: url })
}

function tokenToRefresh(body: unknown): string | null {
  const isRefresh = body instanceof URLSearchParams && body.get('grant_type') === 'refresh_token'
  return isRefresh ? body.get('refresh_token') : null
}

const refreshes = new Map<string, Promise<{ body: string; init: ResponseInit }>>()

/**
 * Many servers accept a refresh token only once, and sign the user out when it comes again. Two calls that find out at
 * the same time that the tokens have expired therefore share one answer.
 */
async function refreshed(
  request: string,
  provider: StoredProvider | undefined,
  ask: () => Promise<Response>,
): Promise<Response> {
  const earlier = refreshes.get(request)
  const asked = earlier ?? ask().then(readWhole)
  if (!earlier) {
    refreshes.set(request, asked)
    const forget = () => refreshes.delete(request)
    asked.then(() => setTimeout(forget, REFRESH_SHARED_MS).unref(), forget)
  }
  try {
    const { body, init } = await asked
    const response = new Response(body, init)
    const isPassing = response.status === 429 || response.status >= 500
    if (provider) provider.refreshFailure = isPassing ? httpError(response.status) : undefined
    return response
  } catch (error) {
    if (provider) provider.refreshFailure = error
    throw error
  }
}

async function readWhole(response: Response): Promise<{ body: string; init: ResponseInit }> {
  const { status, statusText, headers } = response
  return { body: await response.text(), init: { status, statusText, headers } }
}
