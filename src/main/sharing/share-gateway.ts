import { isRecord, parsedJson } from '../../shared/untrusted.ts'
import { gatewayFetch } from '../gateway/gateway.ts'

interface Asked {
  method?: 'GET' | 'POST' | 'DELETE'
  body?: Record<string, unknown>
  timeoutMs: number
  /** What the user reads when the gateway gives no reason of its own. */
  failure: string
}

/** Asks the gateway something about shares; throws its refusal in words for the user. */
export async function askGateway(path: string, asked: Asked): Promise<Record<string, unknown>> {
  const response = await sendToGateway(path, asked)
  if (!response.ok) throw await refusalIn(response, asked.failure)
  const reply = parsedJson(await response.text())
  if (!isRecord(reply)) throw new Error(asked.failure)
  return reply
}

/** For callers to whom some refusals are answers too. */
export function sendToGateway(
  path: string,
  { method = 'GET', body, timeoutMs }: Omit<Asked, 'failure'>,
): Promise<Response> {
  const sent = body && { headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) }
  return gatewayFetch(path, { method, ...sent }, timeoutMs)
}

export async function refusalIn(response: Response, failure: string): Promise<Error> {
  const reply = parsedJson(await response.text())
  // What is no JSON comes from something between here and the gateway, whose status means nothing.
  if (!isRecord(reply)) return new Error(failure)
  if (response.status === 401) return new Error('Sign in to share.')
  if (response.status === 503) return new Error("Sharing isn't switched on yet.")
  const { detail } = reply
  if (typeof detail !== 'string' || !detail) return new Error(failure)
  return new Error(detail.charAt(0).toUpperCase() + detail.slice(1))
}
