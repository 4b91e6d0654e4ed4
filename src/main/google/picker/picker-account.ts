// Gets what Google's file picker needs to know about the user's sign-in.

import { desktop } from '../../../platform/desktop.ts'
import { onlyText, parsedJson, record, text } from '../../../shared/untrusted.ts'
import { googleAddress } from '../google-links.ts'
import { runGws } from '../gws-tool.ts'
import { getGoogleProxy } from '../proxy.ts'

const TIMEOUT_MS = 15_000

export interface PickerAccount {
  /** Opens the account for about an hour. It must not get into a log, an argument or a page. */
  token: string
  email?: string
}

/** Returns null if nobody is signed in, or Google can't be reached. */
export async function pickerAccount(): Promise<PickerAccount | null> {
  const exported = await runGws(['auth', 'export', '--unmasked'], { timeoutMs: TIMEOUT_MS })
  const { client_id, client_secret, refresh_token } = record(parsedJson(exported.stdout))
  if (exported.code !== 0 || !client_id || !client_secret || !refresh_token) return null

  const body = new URLSearchParams({
    client_id: text(client_id),
    client_secret: text(client_secret),
    refresh_token: text(refresh_token),
    grant_type: 'refresh_token',
  })
  const { access_token } = await askGoogle('oauth2.googleapis.com', '/token', { method: 'POST', body })
  if (typeof access_token !== 'string' || !access_token) return null
  const headers = { Authorization: `Bearer ${access_token}` }
  const { email } = await askGoogle('openidconnect.googleapis.com', '/v1/userinfo', { headers })
  return { token: access_token, email: onlyText(email) }
}

async function askGoogle(host: string, path: string, init: RequestInit): Promise<Record<string, unknown>> {
  try {
    const signal = AbortSignal.timeout(TIMEOUT_MS)
    const answer = await desktop.fetchThrough(getGoogleProxy(), googleAddress(host, path), {
      ...init,
      signal,
    })
    return answer.ok ? record(await answer.json()) : {}
  } catch {
    return {}
  }
}
