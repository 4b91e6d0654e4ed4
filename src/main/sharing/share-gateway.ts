import { isRecord, parsedJson } from '../../shared/untrusted.ts'
import { gatewayFetch } from '../gateway/gateway.ts'
import { GATEWAY_UNREACHED } from '../gateway/online.ts'

interface Asked {
  method?: 'GET' | 'POST' | 'DELETE'
  body?: Record<string, unknown>
  timeoutMs: number
  /** What the user reads when the gateway gives no reason of its own. */
  failure: string
  /** The same when the gateway may have done it all the same. */
  unsure?: string
}

/** Asks the gateway something about shares; throws its refusal in words for the user. */
export async function askGateway(path: string, asked: Asked): Promise<Record<string, unknown>> {
  const { failure, unsure = failure } = asked
  const response = await sendToGateway(path, asked)
  if (!response.ok) {
    // Something on the way lost the gateway's answer, or the gateway broke off in the middle.
    const isUnsure = response.status >= 500 && response.status !== 503
    throw await refusalIn(response, isUnsure ? unsure : failure)
  }
  const reply = await replyIn(response)
  if (!isRecord(reply)) throw new Error(unsure)
  return reply
}

/** For callers to whom some refusals are answers too. Throws a sentence for the user when no answer comes. */
export async function sendToGateway(
  path: string,
  { method = 'GET', body, timeoutMs, unsure }: Omit<Asked, 'failure'>,
): Promise<Response> {
  const sent = body && { headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) }
  try {
    return await gatewayFetch(path, { method, ...sent }, timeoutMs)
  } catch (error) {
    const { message, name, cause } = error as Error & { cause?: { code?: string } }
    const isUnanswered = message === 'fetch failed' || name === 'TimeoutError'
    if (!isUnanswered) throw error
    const hasLeft = !NEVER_LEFT.includes(cause?.code ?? '')
    throw new Error((hasLeft && unsure) || GATEWAY_UNREACHED.en, { cause: error })
  }
}

/** Nobody had the request when one of these ended it. */
const NEVER_LEFT = [
  'ECONNREFUSED',
  'ENOTFOUND',
  'EAI_AGAIN',
  'ENETUNREACH',
  'EHOSTUNREACH',
  'ENETDOWN',
  'UND_ERR_CONNECT_TIMEOUT',
]

/** No share is larger, and no answer may fill the memory. */
const LARGEST_REPLY = 16 * 1024 * 1024

/** Undefined when the answer is no JSON, breaks off or is too large. */
export async function replyIn(response: Response): Promise<unknown> {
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

/** The gateway no longer has what was asked about. */
export class Gone extends Error {}

export async function refusalIn(response: Response, failure: string): Promise<Error> {
  const reply = await replyIn(response)
  // What is no JSON comes from something between here and the gateway, whose status means nothing.
  if (!isRecord(reply)) return new Error(failure)
  if (response.status === 401) return new Error('Sign in to share.')
  if (response.status === 503) return new Error("Sharing isn't switched on yet.")
  const { detail } = reply
  const reason =
    typeof detail === 'string' && detail ? detail.charAt(0).toUpperCase() + detail.slice(1) : failure
  return response.status === 404 ? new Gone(reason) : new Error(reason)
}
