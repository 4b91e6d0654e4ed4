// Deletes the user's account: the gateway deletes its data, and this machine is signed out. The files on this machine
// stay.

import type { AccountRequests, AccountResult } from '../../shared/contract/account.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
import { gatewayFetch } from '../gateway/gateway.ts'
import { GATEWAY_UNREACHED } from '../gateway/online.ts'
import { replyOf } from '../gateway/reply.ts'
import { chooseSpace, spaceAfterDeletion } from './account-space.ts'
import { changeAccount } from './change-account.ts'
import { signOut } from './sign-in.ts'

type Answer = ReturnType<AccountRequests['account:delete']>

const DELETION_MS = 60_000

const REFUSALS = {
  en: {
    busy: 'A recording is in progress — finish it, then delete your account.',
    unreached: GATEWAY_UNREACHED.en,
    signedOut: 'Please sign in again, then try once more.',
    other: "Ombrel's server couldn't finish that just now — nothing was changed. Try again in a few minutes.",
  },
  zh: {
    busy: '正在录音——请先结束录音，再删除账号。',
    unreached: GATEWAY_UNREACHED.zh,
    signedOut: '请重新登录，然后再试一次。',
    other: 'Ombrel 的服务器刚才没能完成——什么都没有改变。请过几分钟再试。',
  },
}

/**
 * The request runs inside `changeAccount`, so it is sent only after running work has ended and
 * while no new work can begin.
 */
export async function deleteAccount(): Promise<Answer> {
  const outcome = await changeAccount(async (): Promise<Answer> => {
    const response = await gatewayFetch('/v1/account', { method: 'DELETE' }, DELETION_MS, false).catch(
      () => null,
    )
    // A failed request and a response without a usable reply both end as `unreached`, whatever the
    // status was.
    const reply = response && (await replyOf(response))
    if (!reply) return refusal('unreached')
    if (!response.ok) return gatewayRefusal(response.status, reply)
    // The account is deleted, even if signing out fails. It never signs in again, so nothing new may be kept for it.
    const space = spaceAfterDeletion()
    // A failure to store the choice is only logged, so that signing out still follows.
    tryOrLog('[account] the next start may open another space', () => chooseSpace(space))
    // An error becomes a plain `ok: false`, which leaves `relaunching` undefined. The result below
    // is then still a success, because the gateway has already deleted the account.
    const { relaunching } = await signOut(space).catch((error): AccountResult => {
      console.error('[account] the session of the deleted account stays:', error)
      return { ok: false }
    })
    return relaunching ? { ok: true, relaunching } : { ok: true }
  })
  // Only a change that never ran carries `busy`; everything else is the answer of the callback
  // above.
  if (!('busy' in outcome)) return outcome
  // `changeAccount` gives no reason when its wait ended because of a recording, so the text about
  // the recording fits here.
  return outcome.reason ? { ok: false, message: outcome.reason } : refusal('busy')
}

function refusal(reason: keyof typeof REFUSALS.en): Answer {
  return { ok: false, message: REFUSALS[resolveUiLanguage()][reason] }
}

/**
 * The gateway's own message comes first. Without one, 401 asks the user to sign in again, and
 * another status such as 503 gives the general text.
 */
function gatewayRefusal(status: number, { message }: Record<string, unknown>): Answer {
  if (typeof message === 'string' && message) return { ok: false, message }
  return refusal(status === 401 ? 'signedOut' : 'other')
}
