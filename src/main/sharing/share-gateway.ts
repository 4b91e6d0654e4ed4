// Sends the requests about shares to the gateway, and turns its refusals into words for the user.

import type { Texts } from '../../shared/interface-language.ts'
import { isRecord, parsedJson } from '../../shared/untrusted.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { gatewayFetch } from '../gateway/gateway.ts'
import { GATEWAY_UNREACHED } from '../gateway/online.ts'
import { replyOf } from '../gateway/reply.ts'

interface GatewayRequest {
  method?: 'GET' | 'POST' | 'DELETE'
  body?: Record<string, unknown>
  timeoutMs: number
  /** What the user reads when the gateway gives no reason of its own. */
  failure: Texts
  /** What the user reads when the answer is lost, so that the gateway may or may not have done it. */
  unsure?: Texts
}

/** Returns the gateway's answer to a request about shares. Throws a sentence for the user when the gateway refuses. */
export async function askGateway(path: string, request: GatewayRequest): Promise<Record<string, unknown>> {
  const { failure, unsure = failure } = request
  const response = await sendToGateway(path, request)
  if (!response.ok) {
    // With these codes a proxy has lost the gateway's answer, or the gateway has failed in the middle of its work.
    const isUnsure = response.status >= 500 && response.status !== 503
    throw await refusalFrom(response, isUnsure ? unsure : failure)
  }
  const reply = await readReply(response)
  if (!isRecord(reply)) throw new ErrorForUser(unsure)
  return reply
}

/**
 * Returns the response whatever its status is, for callers that handle some refusals themselves. Throws a sentence for
 * the user when no response comes.
 */
export async function sendToGateway(
  path: string,
  { method = 'GET', body, timeoutMs, unsure }: Omit<GatewayRequest, 'failure'>,
): Promise<Response> {
  const sent = body && { headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) }
  try {
    return await gatewayFetch(path, { method, ...sent }, timeoutMs)
  } catch (error) {
    const { message, name, cause } = error as Error & { cause?: { code?: string } }
    const isUnanswered = message === 'fetch failed' || name === 'TimeoutError'
    if (!isUnanswered) throw error
    const mayHaveArrived = !NEVER_CONNECTED.includes(cause?.code ?? '')
    const why = (mayHaveArrived && unsure) || GATEWAY_UNREACHED
    throw new ErrorForUser(why, { cause: error })
  }
}

const GRANTS_MS = 60_000

/** Sends new emails to people who already have a share, or takes it away from people. Returns the gateway's answer. */
export function changeGrants(
  id: string,
  change: { resend: string[] } | { remove: string[] },
  texts: Pick<GatewayRequest, 'failure' | 'unsure'>,
): Promise<Record<string, unknown>> {
  const path = `/v1/share/${encodeURIComponent(id)}/grants`
  return askGateway(path, { method: 'POST', body: change, timeoutMs: GRANTS_MS, ...texts })
}

const STOP_MS = 10_000

/** Ends a share: nobody can open it any more. */
export async function endAtGateway(id: string, failure: Texts): Promise<void> {
  const path = `/v1/share/${encodeURIComponent(id)}`
  const response = await sendToGateway(path, { method: 'DELETE', timeoutMs: STOP_MS })
  // The gateway doesn't know a share that has already ended.
  const hasEnded = response.ok || response.status === 404
  if (!hasEnded) throw await refusalFrom(response, failure)
  if (!(await replyOf(response))) throw new ErrorForUser(GATEWAY_UNREACHED)
}

/** Errors that mean that there was no connection, so the gateway can't have received the request. */
const NEVER_CONNECTED = [
  'ECONNREFUSED',
  'ENOTFOUND',
  'EAI_AGAIN',
  'ENETUNREACH',
  'EHOSTUNREACH',
  'ENETDOWN',
  'UND_ERR_CONNECT_TIMEOUT',
]

/** No share is larger than this. A larger answer is not read to its end, so that it can't fill the memory. */
const LARGEST_REPLY = 16 * 1024 * 1024

/** Returns the JSON of a response, or undefined if it isn't JSON, breaks off or is too large. */
export async function readReply(response: Response): Promise<unknown> {
  const chunks: Uint8Array[] = []
  let size = 0
  try {
    for await (const chunk of response.body ?? []) {
      size += chunk.length
      if (size > LARGEST_REPLY) return undefined
      chunks.push(chunk)
    }
  } catch {
    return undefined
  }
  return parsedJson(Buffer.concat(chunks).toString('utf8'))
}

export const SIGNED_OUT: Texts = { en: 'Sign in to share.', zh: '登录后才能分享。' }
const SWITCHED_OFF: Texts = { en: "Sharing isn't switched on yet.", zh: '分享功能还没有开放。' }

/** Thrown when the gateway no longer knows a share. */
export class ShareEndedError extends Error {}

/**
 * Returns the error that tells the user why the gateway refused: its own reason if it gives one, otherwise `failure`.
 */
export async function refusalFrom(response: Response, failure: Texts): Promise<Error> {
  const reply = await readReply(response)
  // An answer that isn't JSON comes from a proxy or filter on the way, whose status code says nothing about the share.
  if (!isRecord(reply)) return new ErrorForUser(failure)
  if (response.status === 401) return new ErrorForUser(SIGNED_OUT)
  if (response.status === 503) return new ErrorForUser(SWITCHED_OFF)
  const { detail } = reply
  const own = typeof detail === 'string' && detail ? detail.charAt(0).toUpperCase() + detail.slice(1) : null
  if (response.status === 404) return new ShareEndedError(own ?? failure.en)
  return own === null ? new ErrorForUser(failure) : new Error(own)
}
