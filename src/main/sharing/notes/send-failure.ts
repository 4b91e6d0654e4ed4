// Tells the user why notes could not be sent, and decides whether the developers get an error report.

import type { Texts } from '../../../shared/interface-language.ts'
import { errMsg } from '../../../shared/text.ts'
import { ErrorForUser } from '../../foundation/error-for-user.ts'
import { GATEWAY_UNREACHED } from '../../gateway/online.ts'

const OWN_ADDRESS: Texts = {
  en: "That's your own address — the notes go to other people; “Send me a copy” covers you.",
  zh: '这是你自己的地址——会议纪要是发给别人的；勾选「也发给我一份」，你就能收到。',
}

/** Returns the error with the sentence that the user reads. */
export function sendFailure(error: unknown): unknown {
  // This is how the gateway refuses notes that go only to the user.
  return /at least one person/i.test(errMsg(error)) ? new ErrorForUser(OWN_ADDRESS) : error
}

/** Returns false for problems that the user can solve alone, such as being signed out. */
export function isWorthReporting(message: string): boolean {
  const isKnown = [OWN_ADDRESS.en, GATEWAY_UNREACHED.en].includes(message)
  return !isKnown && !/sign|auth|401|403|429|quota|allowance|email address|at most/i.test(message)
}
