// Sends requests to the local service, the program beside Ombrel that records, transcribes and runs skills.

import type { Identity, LocalServiceStatus } from '../../shared/contract/daemon.ts'
import { SERVICE_STATES } from '../../shared/service-state.ts'
import { errMsg } from '../../shared/text.ts'
import { onlyText, record } from '../../shared/untrusted.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { createHook } from '../foundation/hook.ts'
import { patientFetch } from '../foundation/network/patient-fetch.ts'
import { refuseDuringAccountChange, runningWork } from '../foundation/running-work.ts'
import { readEndpointFile } from './endpoint-file.ts'
import { waitForServiceStart } from './service-start.ts'

interface Endpoint {
  /** The address of the tools. Everything else is at the same origin. */
  url: string
  token: string
  pid: number
}

interface ServiceRequest extends RequestInit {
  /** Set this for a POST that can be carried out twice without harm. Requests with other methods always can. */
  isHarmlessTwice?: boolean
}

/** The local service may have done what it was asked for, but its answer did not arrive. */
export class AnswerLost extends Error {}

/** Such an error may be the cause of the one that tells the user. */
export function wasAnswerLost(error: unknown): boolean {
  return error instanceof AnswerLost || (error instanceof Error && error.cause instanceof AnswerLost)
}

/** Returns the error that tells the user that the local service can't be reached. */
export function serviceOffline(cause?: unknown): ErrorForUser {
  return new ErrorForUser(SERVICE_STATES.offline, { cause })
}

const ANSWER_TIMEOUT_MS = 10_000
const HEALTH_TIMEOUT_MS = 3000

let cached: Endpoint | null = null
/**
 * The account that was last known to be signed in. A local service that restarts or is slow must not look like a
 * sign-out.
 */
let lastIdentity: Identity | null = null

async function readEndpoint(): Promise<Endpoint> {
  const { url, token, pid } = await readEndpointFile().catch((error) => {
    throw error.code === 'ENOENT' ? serviceOffline() : error
  })
  if (!url || !token) throw new Error('endpoint file missing http.url / http.token')
  return { url, token, pid }
}

async function findEndpoint(force = false): Promise<Endpoint> {
  if (force || !cached) cached = await readEndpoint()
  return cached
}

/** The path for requests to the tools. Only the local service knows their address, which is in its endpoint file. */
export const TOOLS = ''

/**
 * Sends a request to the local service and returns its answer, whatever the status. A local service that has restarted
 * on another port or with another token is found again within the call. A request that may already have been carried
 * out is sent again only if that does no harm, and otherwise fails with an error for which `wasAnswerLost` is true. A
 * caller that passes a signal decides alone how long it waits.
 */
export async function localServiceFetch(
  path: string,
  init: ServiceRequest = {},
  mayRepeat = true,
): Promise<Response> {
  const endpoint = await findEndpoint()
  const { isHarmlessTwice = init.method !== 'POST', ...request } = init
  const headers = new Headers(init.headers)
  headers.set('Authorization', `Bearer ${endpoint.token}`)
  const signal = init.signal ?? AbortSignal.timeout(ANSWER_TIMEOUT_MS)
  const send = init.signal ? patientFetch : fetch

  let response: Response
  try {
    response = await send(new URL(path, endpoint.url).href, { ...request, headers, signal })
    refuseForeignPage(response)
  } catch (error) {
    if (signal.aborted) throw error
    cached = null
    const isLost = !isHarmlessTwice && !hasReachedNobody(error)
    if (isLost) throw serviceOffline(new AnswerLost(path, { cause: error }))
    if (!mayRepeat || !isReplayable(init.body)) throw serviceOffline(error)
    return localServiceFetch(path, init, false)
  }
  if (response.status !== 401 || !mayRepeat || !isReplayable(init.body)) return response
  await response.body?.cancel()
  cached = null
  return localServiceFetch(path, init, false)
}

/** Opens a stream that stays open until `signal` ends it. Only the beginning of the answer has to come in time. */
export async function openServiceStream(path: string, signal: AbortSignal): Promise<Response> {
  const late = new AbortController()
  const timer = setTimeout(() => late.abort(), ANSWER_TIMEOUT_MS)
  try {
    const headers = { Accept: 'text/event-stream' }
    return await localServiceFetch(path, { headers, signal: AbortSignal.any([signal, late.signal]) })
  } finally {
    clearTimeout(timer)
  }
}

class OtherProgram extends Error {}

/**
 * Throws when the answer is a web page. After a crash of the local service, another program may use its port, and many
 * programs answer every request with their page and status 200.
 */
function refuseForeignPage({ headers, body }: Response): void {
  if (!headers.get('content-type')?.startsWith('text/html')) return
  body?.cancel().catch(() => {})
  throw new OtherProgram('another program answers in the place of the service')
}

function hasReachedNobody(error: unknown): boolean {
  const { code, cause } = error as { code?: unknown; cause?: { code?: unknown } }
  return error instanceof OtherProgram || (code ?? cause?.code) === 'ECONNREFUSED'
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

export async function checkLocalService(): Promise<LocalServiceStatus> {
  try {
    const { url, pid } = await findEndpoint(true)
    const baseUrl = new URL(url).origin
    const response = await fetch(`${baseUrl}/health`, { signal: AbortSignal.timeout(HEALTH_TIMEOUT_MS) })
    refuseForeignPage(response)
    await response.body?.cancel()
    if (!response.ok) return { reachable: false, baseUrl, pid, error: `health ${response.status}` }
    return { reachable: true, baseUrl, pid }
  } catch (error) {
    cached = null
    const isMissing = error instanceof ErrorForUser
    return { reachable: false, error: isMissing ? 'daemon not running (no endpoint file)' : errMsg(error) }
  }
}

/** Emitted when the local service has said who is signed in. */
export const identityRead = createHook<[identity: Identity]>()

/**
 * Returns who is signed in. After any failure, that is the account that was last known: only a clear answer of the
 * local service means that the user is signed out.
 */
export async function getIdentity(): Promise<Identity> {
  return (await readIdentity()) ?? lastIdentity ?? { signedIn: false }
}

/** The assistant answers nobody who is signed out. Returns false when it isn't known who is signed in. */
export async function isSignedOut(): Promise<boolean> {
  return (await readIdentity())?.signedIn === false
}

let questionsAsked = 0
let lastAnswered = 0

/** Returns who is signed in; null when the local service gives no clear answer. */
export async function readIdentity(): Promise<Identity | null> {
  const question = ++questionsAsked
  const identity = await askIdentity().catch(() => null)
  // A later question was answered first, so this answer may name an account that has been signed out since.
  if (!identity || question < lastAnswered) return identity
  lastAnswered = question
  lastIdentity = identity.signedIn ? identity : null
  identityRead.emit(identity)
  return identity
}

async function askIdentity(): Promise<Identity | null> {
  const response = await localServiceFetch('/v1/me')
  if (!response.ok) {
    await response.body?.cancel()
    return response.status === 401 ? { signedIn: false } : null
  }
  const { signed_in, user_id, email } = record(await response.json())
  if (typeof signed_in !== 'boolean') return null
  return { signedIn: signed_in, userId: onlyText(user_id), email: onlyText(email) }
}

/**
 * To be called before anything is sent in the name of the account. Throws while it isn't certain that the local service
 * is signed in to the account whose data is open.
 */
export async function assureAccount(): Promise<void> {
  if (!runningWork.isAccountUnclear) return
  if (!runningWork.isAccountChanging) {
    const isKnown = (await readIdentity()) ?? ((await waitForServiceStart()) && (await readIdentity()))
    if (!isKnown) throw serviceOffline()
  }
  if (runningWork.isAccountUnclear) refuseDuringAccountChange()
}
