import { desktop } from '../../platform/desktop.ts'
import type { Usage } from '../../shared/contract/settings.ts'
import { SERVICE_OFFLINE } from '../../shared/service-state.ts'
import { parsedJson, record, trimmed } from '../../shared/untrusted.ts'
import { GATEWAY_URL } from '../foundation/network/addresses.ts'
import { FETCH_PATIENCE_MS, patientFetch } from '../foundation/network/patient-fetch.ts'
import {
  assureAccount,
  checkLocalService,
  localServiceFetch,
  readIdentity,
} from '../service/local-service.ts'
import { serviceComesUp } from '../service/supervision/coming-up.ts'

/** Whose token was the last one, in the gateway's words. */
let holder: unknown

/** The account's token for the gateway, asked of the local service at each use; empty when signed out. */
export async function getJwt(refresh = false): Promise<string> {
  await assureAccount()
  const ask = () =>
    refresh
      ? localServiceFetch('/v1/auth/jwt/refresh', { method: 'POST', isHarmlessTwice: true })
      : localServiceFetch('/v1/auth/jwt')
  const askOnceItIsUp = async (cause: unknown) => {
    if (await serviceComesUp()) return ask()
    throw cause
  }
  const response = await ask()
    .catch(askOnceItIsUp)
    .catch(async (cause) => {
      // A service that runs and gives no answer waits for a slow network itself.
      if (cause.name === 'TimeoutError' && (await checkLocalService()).reachable) throw cause
      // The user's connection is not to blame.
      throw new Error(SERVICE_OFFLINE, { cause })
    })
  if (!response.ok) {
    await response.body?.cancel()
    return ''
  }
  const { jwt = '' } = (await response.json()) as { jwt?: string }
  const { sub } = claimsOf(jwt)
  if (sub !== holder) {
    // Another program may have signed somebody else in since Ombrel last asked who it is.
    await readIdentity()
    await assureAccount()
    holder = sub
  }
  return jwt
}

/** What a token says of its account; nothing where it can't be read. */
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

/** Fetches a file that may take any time, as long as something of it comes every `silenceMs`. */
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

/**
 * The same for a request that its caller may cancel. Limit and cancellation hold until the reply is read; the limit
 * begins before the token is asked for.
 */
export function gatewayFetchAbortable(
  path: string,
  init: RequestInit,
  timeoutMs: number,
  cancelled?: AbortSignal,
): Promise<Response> {
  return withToken(init.headers, async (authorized) => {
    const limit = new AbortController()
    setTimeout(() => limit.abort(new Error('timeout')), timeoutMs).unref()
    const signal = cancelled ? AbortSignal.any([cancelled, limit.signal]) : limit.signal
    return fetch(GATEWAY_URL + path, { ...init, headers: await authorized, signal })
  })
}

/** Asks once more with a new token when the gateway refuses the one at hand. */
async function withToken(
  given: RequestInit['headers'],
  ask: (headers: Promise<Headers>) => Promise<Response>,
  renewsToken = true,
): Promise<Response> {
  const response = await ask(authorize(given))
  if (response.status !== 401 || !renewsToken) return response
  await response.body?.cancel()
  await getJwt(true)
  return ask(authorize(given))
}

async function authorize(given: RequestInit['headers']): Promise<Headers> {
  const headers = new Headers(given)
  const token = await getJwt()
  if (token) headers.set('Authorization', `Bearer ${token}`)
  return headers
}

/** What the account has used of its allowances, as the gateway reports it; null when it can't be asked. */
export async function getUsage(): Promise<Usage | null> {
  try {
    const response = await gatewayFetch('/v1/usage')
    return response.ok ? ((await response.json()) as Usage) : null
  } catch {
    return null
  }
}

/** The user's own name, empty when the account has none. It only tells which speaker of a meeting is the user. */
export async function accountDisplayName(): Promise<string> {
  try {
    const profile = record(claimsOf(await getJwt()).user_metadata)
    const names = [profile.full_name, profile.name, profile.user_name, profile.preferred_username]
    return names.map(trimmed).find(Boolean) ?? ''
  } catch {
    return ''
  }
}
