import type { GoogleRequests } from '../../../shared/contract/google.ts'
import { text } from '../../../shared/untrusted.ts'
import { getGoogleProxy, setGoogleProxy } from '../../foundation/settings.ts'
import { answerApprovalChip } from '../../turns/background/approval-chips.ts'
import type { HandlersOf } from './handlers.ts'

export const googleHandlers = {
  'google:action': async (action, argument) =>
    (await answerApprovalChip(text(action), text(argument))) ?? { ok: false, note: '' },
  'google:proxy': getGoogleProxy,
  'google:setProxy': (proxy) => setGoogleProxy(text(proxy)),
} satisfies HandlersOf<GoogleRequests>
