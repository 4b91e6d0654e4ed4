import type { DaemonStatus, Identity } from '../../shared/contract/system.ts'
import { SERVICE_OFFLINE } from '../../shared/service-state.ts'
import { errMsg } from '../../shared/text.ts'
import { patientFetch } from '../foundation/patient-fetch.ts'
import { readEndpointFile } from './endpoint-file.ts'

interface Endpoint {
  /** The origin alone: paths are the callers'. */
  baseUrl: string
  token: string
  pid: number
}

const DAEMON_TIMEOUT_MS = 10_000
const HEALTH_TIMEOUT_MS = 3000

let cached: Endpoint | null = null
/** A service that restarts or is slow must not look like a sign-out, so the last account stays known. */
let lastIdentity: Identity | null = null

async function readEndpoint(): Promise<Endpoint> {
  const { url, token, pid } = await readEndpointFile().catch((error) => {
    throw error.code === 'ENOENT' ? new Error(SERVICE_OFFLINE) : error
  })
  if (!url || !token) throw new Error('endpoint file missing http.url / http.token')
  return { baseUrl: new URL(url).origin, token, pid }
}

async function resolve(force = false): Promise<Endpoint> {
  if (force || !cached) cached = await readEndpoint()
  return cached
}

/**
 * Sends a request to the local service and answers whatever it answers. A service that restarted on another port or
 * with another token is found again within the call. A caller with a signal decides alone how long it waits.
 */
export async function daemonFetch(path: string, init: RequestInit = {}, retry = true): Promise<Response> {
  const endpoint = await resolve()
  const headers = new Headers(init.headers)
  headers.set('Authorization', `Bearer ${endpoint.token}`)
  const signal = init.signal ?? AbortSignal.timeout(DAEMON_TIMEOUT_MS)
  const send = init.signal ? patientFetch : fetch
  const mayRepeat = retry && isReplayable(init.body)

  let response: Response
  try {
    response = await send(endpoint.baseUrl + path, { ...init, headers, signal })
  } catch (error) {
    if (signal.aborted) throw error
    if (!mayRepeat) throw new Error(SERVICE_OFFLINE, { cause: error })
    await resolve(true)
    return daemonFetch(path, init, false)
  }
  if (response.status !== 401 || !mayRepeat) return response
  await response.body?.cancel()
  await resolve(true)
  return daemonFetch(path, init, false)
}

function isReplayable(body: RequestInit['body']): boolean {
  return (
    body === undefined ||
    body === null ||
    typeof body === 'string' ||
    body instanceof Uint8Array ||
    body instanceof ArrayBuffer ||
    body instanceof URLSearchParams
  )
}

export async function getDaemonStatus(): Promise<DaemonStatus> {
  try {
    const { baseUrl, pid } = await resolve(true)
    const response = await fetch(`${baseUrl}/health`, { signal: AbortSignal.timeout(HEALTH_TIMEOUT_MS) })
    await response.body?.cancel()
    if (!response.ok) return { reachable: false, baseUrl, pid, error: `health ${response.status}` }
    return { reachable: true, baseUrl, pid }
  } catch (error) {
    cached = null
    const message = errMsg(error)
    return {
      reachable: false,
      error: message === SERVICE_OFFLINE ? 'daemon not running (no endpoint file)' : message,
    }
  }
}

/** Only the service's clear word signs the user out; any failure keeps the account that was last known. */
export async function getIdentity(): Promise<Identity> {
  try {
    const response = await daemonFetch('/v1/me')
    if (response.status === 401) lastIdentity = null
    if (!response.ok) {
      await response.body?.cancel()
      return lastIdentity ?? { signedIn: false }
    }
    const me = (await response.json()) as { signed_in?: unknown; user_id?: string; email?: string }
    const identity = { signedIn: Boolean(me.signed_in), userId: me.user_id, email: me.email }
    lastIdentity = identity.signedIn ? identity : null
    return identity
  } catch {
    return lastIdentity ?? { signedIn: false }
  }
}
