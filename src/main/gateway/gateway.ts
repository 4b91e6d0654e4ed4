// Sends requests to the hosted gateway, with the token of the user's account.

import { desktop } from '../../platform/desktop.ts'
import type { Usage } from '../../shared/contract/gateway.ts'
import { parsedJson, record, trimmed } from '../../shared/untrusted.ts'
import { GATEWAY_URL } from '../foundation/network/addresses.ts'
import { FETCH_PATIENCE_MS, patientFetch } from '../foundation/network/patient-fetch.ts'
import {
  assureAccount,
  checkLocalService,
  isSignedOut,
  localServiceFetch,
  readIdentity,
  serviceOffline,
} from '../service/local-service.ts'
import { waitForServiceStart } from '../service/service-start.ts'

/** The account id in the latest token. */
let lastAccount: unknown

/**
 * Returns the account's token for the gateway, which the local service is asked for at each use. Returns an empty text
 * when nobody is signed in.
 */
export async function getJwt(refresh = false): Promise<string> {
  await assureAccount()
  const response = await askForToken(refresh)
  if (!response.ok) {
    await response.body?.cancel()
    if (response.status < 500 || (await isSignedOut())) return ''
    // The local service gets its tokens over the network, too. That it fails must not look like a sign-out.
    throw new Error(`no token over the network now (HTTP ${response.status})`)
  }
  const { jwt = '' } = (await response.json()) as { jwt?: string }
  const { sub } = claimsOf(jwt)
  if (sub !== lastAccount) {
    // Another program may have signed somebody else in since Ombrel last asked who it is.
    await readIdentity()
    await assureAccount()
    lastAccount = sub
  }
  return jwt
}

/** Asks the local service for the token. While the local service is being started, waits and asks once more. */
async function askForToken(refresh: boolean): Promise<Response> {
  const ask = () =>
    refresh
      ? localServiceFetch('/v1/auth/jwt/refresh', { method: 'POST', isHarmlessTwice: true })
      : localServiceFetch('/v1/auth/jwt')
  const askAfterStart = async (cause: unknown) => {
    if (await waitForServiceStart()) return ask()
    throw cause
  }
  try {
    return await ask().catch(askAfterStart)
  } catch (cause) {
    // A local service that is running but doesn't answer is waiting for a slow network itself.
    if ((cause as Error).name === 'TimeoutError' && (await checkLocalService()).reachable) throw cause
    // The local service isn't running, so the message must not blame the user's connection.
    throw serviceOffline(cause)
  }
}

/** Returns what a token says about its account; an empty record when it can't be read. */
function claimsOf(token: string): Record<string, unknown> {
  const claims = Buffer.from(token.split('.')[1] ?? '', 'base64url').toString('utf8')
  return record(parsedJson(claims))
}

/** Sends a request to the gateway with the account's token; the caller checks the status. */
export function gatewayFetch(
  path: string,
  init: RequestInit = {},
  timeoutMs = 10_000,
  renewsToken = true,
): Promise<Response> {
  const send = timeoutMs > FETCH_PATIENCE_MS ? patientFetch : fetch
  const ask = async (authorized: Promise<Headers>) => {
    const headers = withVersion(await authorized)
    return send(GATEWAY_URL + path, { ...init, headers, signal: AbortSignal.timeout(timeoutMs) })
  }
  return withToken(init.headers, ask, renewsToken)
}

function withVersion(headers: Headers): Headers {
  headers.set('X-Ombrel-Version', desktop.application.version)
  headers.set('X-Ombrel-Platform', process.platform)
  return headers
}

/** Downloads a file. This may take any time, but fails when nothing arrives for `silenceMs`. */
export async function gatewayDownload(path: string, silenceMs: number): Promise<Response> {
  const silence = new AbortController()
  const limit = setTimeout(() => silence.abort(new Error('the gateway fell silent')), silenceMs).unref()
  async function* asItComes(body: ReadableStream<Uint8Array>) {
    try {
      for await (const piece of body) {
        limit.refresh()
        yield piece
      }
    } finally {
      clearTimeout(limit)
    }
  }
  const { body, status, headers } = await withToken(undefined, async (authorized) =>
    fetch(GATEWAY_URL + path, { headers: withVersion(await authorized), signal: silence.signal }),
  )
  limit.refresh()
  return new Response(body && ReadableStream.from(asItComes(body)), { status, headers })
}

/** A whole answer didn't arrive within its time. */
export class AnswerTooSlow extends Error {}

/**
 * Sends a request to the gateway that the caller can cancel. Both the cancellation and the time limit also apply to
 * getting the token and to reading the reply.
 */
export function gatewayFetchAbortable(
  path: string,
  init: RequestInit,
  timeoutMs: number,
  cancelled?: AbortSignal,
): Promise<Response> {
  return withToken(init.headers, async (authorized) => {
    const limit = new AbortController()
    setTimeout(() => limit.abort(new AnswerTooSlow('timeout')), timeoutMs).unref()
    const signal = cancelled ? AbortSignal.any([cancelled, limit.signal]) : limit.signal
    return fetch(GATEWAY_URL + path, { ...init, headers: await authorized, signal })
  })
}

/**
 * Sends a request with the account's token. When the hosted service refuses the token, sends the request once more with a new
 * one. While nobody is signed in, the request would be refused, so nothing is sent and the answer is that refusal.
 */
export async function withToken(
  given: RequestInit['headers'],
  ask: (headers: Promise<Headers>) => Promise<Response>,
  renewsToken = true,
): Promise<Response> {
  const response = await askInName(given, ask)
  if (response.status !== 401 || !renewsToken) return response
  await response.body?.cancel()
  await getJwt(true)
  return askInName(given, ask)
}

class NobodySignedIn extends Error {}

async function askInName(
  given: RequestInit['headers'],
  ask: (headers: Promise<Headers>) => Promise<Response>,
): Promise<Response> {
  try {
    return await ask(authorize(given))
  } catch (error) {
    if (error instanceof NobodySignedIn) return new Response(null, { status: 401 })
    throw error
  }
}

async function authorize(given: RequestInit['headers']): Promise<Headers> {
  const token = await getJwt()
  if (!token) throw new NobodySignedIn()
  const headers = new Headers(given)
  headers.set('Authorization', `Bearer ${token}`)
  return headers
}

/** Returns what the account has used of its allowances, as the gateway reports it; null when it can't be asked. */
export async function getUsage(): Promise<Usage | null> {
  try {
    const response = await gatewayFetch('/v1/usage')
    return response.ok ? ((await response.json()) as Usage) : null
  } catch {
    return null
  }
}

/**
 * Returns the user's own name; an empty text when the account has none. It is only used to find out which speaker of a
 * meeting is the user.
 */
export async function accountDisplayName(): Promise<string> {
  try {
    const profile = record(claimsOf(await getJwt()).user_metadata)
    const names = [profile.full_name, profile.name, profile.user_name, profile.preferred_username]
    return names.map(trimmed).find(Boolean) ?? ''
  } catch {
    return ''
  }
}
