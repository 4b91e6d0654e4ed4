// Why notes did not go out, in words for the user.

import { errMsg } from '../../../shared/text.ts'
import { GATEWAY_UNREACHED } from '../../gateway/online.ts'

const OWN_ADDRESS = "That's your own address — the notes go to other people; “Send me a copy” covers you."

export function sendFailure(error: unknown): string {
  const message = errMsg(error)
  // So the gateway refuses a send that names nobody else.
  return /at least one person/i.test(message) ? OWN_ADDRESS : message
}

/** What the user can mend alone is nothing for the makers. */
export function isWorthReporting(message: string): boolean {
  const isKnown = [OWN_ADDRESS, GATEWAY_UNREACHED.en].includes(message)
  return !isKnown && !/sign|auth|401|403|429|quota|allowance|email address|at most/i.test(message)
}
