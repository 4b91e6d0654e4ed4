import { parsedJson, record } from '../../shared/untrusted.ts'

/**
 * Returns what the gateway or the vault has answered; null when something on the way has answered instead. A filter or
 * the sign-in page of a network sends a web page, often with status 200, and the request has then never arrived.
 */
export async function replyOf(response: Response): Promise<Record<string, unknown> | null> {
  const body = await response.text().catch(() => null)
  if (body === null) return null
  const reply = parsedJson(body)
  if (reply !== undefined) return record(reply)
  // The gateway may send an empty body when only the status matters. Even JSON that breaks off shows that the gateway
  // has answered.
  return /^\s*(?:$|[{[])/.test(body) ? {} : null
}

/** Returns whether a request has succeeded. For requests of which only the status matters. */
export async function wasDone(response: Response): Promise<boolean> {
  return (await replyOf(response)) !== null && response.ok
}
