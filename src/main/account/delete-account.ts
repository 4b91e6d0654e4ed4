// Deleting the account: what the gateway has of it goes, and this machine is signed out. The files on it stay.

import type { SettingsRequests } from '../../shared/contract/settings.ts'
import { record } from '../../shared/untrusted.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { gatewayFetch } from '../gateway/gateway.ts'
import { GATEWAY_UNREACHED, GATEWAY_UNREACHED_ZH } from '../gateway/online.ts'
import { accountBusy, logout, withoutRecordings } from './sign-in.ts'

type Answer = ReturnType<SettingsRequests['account:delete']>

const DELETION_MS = 60_000

const REFUSALS = {
  en: {
    busy: 'A recording is in progress — finish it, then delete your account.',
    unreached: GATEWAY_UNREACHED,
    signedOut: 'Please sign in again, then try once more.',
    other: "Ombrel's server couldn't finish that just now — nothing was changed. Try again in a few minutes.",
  },
  zh: {
    busy: '正在录音——请先结束录音，再删除账号。',
    unreached: GATEWAY_UNREACHED_ZH,
    signedOut: '请重新登录，然后再试一次。',
    other: 'Ombrel 的服务器刚才没能完成——什么都没有改变。请过几分钟再试。',
  },
}

export async function deleteAccount(): Promise<Answer> {
  if (await accountBusy()) return refusal('busy')
  // One that began while the gateway is at it would be torn apart by the signing out.
  return withoutRecordings(async () => {
    const response = await gatewayFetch('/v1/account', { method: 'DELETE' }, DELETION_MS, false).catch(
      () => null,
    )
    if (!response) return refusal('unreached')
    if (!response.ok) return gatewayRefusal(response)
    const { relaunching } = await logout()
    return relaunching ? { ok: true, relaunching } : { ok: true }
  })
}

function refusal(reason: keyof typeof REFUSALS.en): Answer {
  return { ok: false, message: REFUSALS[resolveUiLanguage()][reason] }
}

async function gatewayRefusal(response: Response): Promise<Answer> {
  const { message } = record(await response.json().catch(() => null))
  if (typeof message === 'string' && message) return { ok: false, message }
  return refusal(response.status === 401 ? 'signedOut' : 'other')
}
