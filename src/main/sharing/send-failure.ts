// Why notes did not go out, in words for the user.

import { errMsg } from '../../shared/text.ts'

const OWN_ADDRESS = "That's your own address — the notes go to other people; “Send me a copy” covers you."
const OFFLINE = "Couldn't reach the server, so the notes weren't sent — check your connection and try again."
const UNSURE =
  'The connection broke while the notes were going out, so they may have arrived. Ask one of the people before you send them again.'

/** Nobody had the request when one of these ended it. */
const NEVER_LEFT = ['ECONNREFUSED', 'ENOTFOUND', 'EAI_AGAIN', 'ENETUNREACH', 'EHOSTUNREACH', 'ENETDOWN']

export function sendFailure(error: unknown): string {
  const message = errMsg(error)
  // So the gateway refuses a send that names nobody else.
  if (/at least one person/i.test(message)) return OWN_ADDRESS
  const { name, cause } = error as { name?: string; cause?: { code?: string } }
  const isNetwork = message === 'fetch failed' || name === 'TimeoutError' || name === 'AbortError'
  if (!isNetwork) return message
  return NEVER_LEFT.includes(cause?.code ?? '') ? OFFLINE : UNSURE
}

/** What the user can mend alone is nothing for the makers. */
export function isWorthReporting(message: string): boolean {
  const isKnown = [OWN_ADDRESS, OFFLINE].includes(message)
  return !isKnown && !/sign|auth|401|403|429|quota|allowance|email address|at most/i.test(message)
}
