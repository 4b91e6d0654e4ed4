import { parsedJson, record } from '../../shared/untrusted.ts'

/**
 * What the gateway or the vault has answered; null when the answer comes from something on the way there. A filter or the
 * sign-in page of a network sends a page, often with status 200, and whoever was asked has heard of nothing.
 */
export async function replyOf(response: Response): Promise<Record<string, unknown> | null> {
  const body = await response.text().catch(() => null)
  if (body === null) return null
  const reply = parsedJson(body)
  if (reply !== undefined) return record(reply)
  // Who has no more to say than the status may leave the body out, and JSON that breaks off still tells who speaks.
  return /^\s*(?:$|[{[])/.test(body) ? {} : null
}

/** For requests of which nothing but the status matters. */
export async function wasDone(response: Response): Promise<boolean> {
  return (await replyOf(response)) !== null && response.ok
}
