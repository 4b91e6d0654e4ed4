// Tells the user why notes could not be sent, and decides whether the developers get an error report.

import { errMsg } from '../../../shared/text.ts'
import { GATEWAY_UNREACHED } from '../../gateway/online.ts'

const OWN_ADDRESS = "That's your own address — the notes go to other people; “Send me a copy” covers you."

/** Returns the sentence that the user reads. */
export function sendFailure(error: unknown): string {
  const message = errMsg(error)
  // This is how the gateway refuses notes that go only to the user.
  return /at least one person/i.test(message) ? OWN_ADDRESS : message
}

/** Returns false for problems that the user can solve alone, such as being signed out. */
export function isWorthReporting(message: string): boolean {
  const isKnown = [OWN_ADDRESS, GATEWAY_UNREACHED.en].includes(message)
  return !isKnown && !/sign|auth|401|403|429|quota|allowance|email address|at most/i.test(message)
}
