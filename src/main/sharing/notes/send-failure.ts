// Tells the user why notes could not be sent, and the developers unless the user can solve it alone.

import type { Texts } from '../../../shared/interface-language.ts'
import { errMsg } from '../../../shared/text.ts'
import { ErrorForUser } from '../../foundation/error-for-user.ts'
import { reportError } from '../../gateway/error-reports.ts'
import { GATEWAY_UNREACHED } from '../../gateway/online.ts'
import { SIGNED_OUT } from '../share-gateway.ts'
import { NOT_TRANSLATED } from './translate-notes.ts'

const OWN_ADDRESS: Texts = {
  en: "That's your own address — the notes go to other people; “Send me a copy” covers you.",
  zh: '这是你自己的地址——会议纪要是发给别人的；勾选「也发给我一份」，你就能收到。',
}

/** What the gateway says about the account and the addresses. */
const ABOUT_THE_USER = /sign|auth|401|403|429|quota|allowance|email address|at most/i

/** Returns the error with the sentence that the user reads. */
export function sendFailure(error: unknown): unknown {
  const message = errMsg(error)
  if (error instanceof ErrorForUser) {
    if (error.texts === SIGNED_OUT || error.texts === GATEWAY_UNREACHED) return error
    reportError('send-notes', error.texts === NOT_TRANSLATED ? 'translation' : 'send_failed', message)
  } else if (/at least one person/i.test(message)) {
    // This is how the gateway refuses notes that go only to the user.
    return new ErrorForUser(OWN_ADDRESS)
  } else if (!ABOUT_THE_USER.test(message)) reportError('send-notes', 'send_failed', message)
  return error
}
