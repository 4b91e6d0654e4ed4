// The vault keeps the user's tokens and keys for outside services, such as GitHub. It is a hosted service of its own.

import type { WriteResult } from '../../shared/contract/tools.ts'
import { VAULT_PUBLIC_KEY, VAULT_URL } from '../foundation/network/addresses.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { getJwt, withToken } from '../gateway/gateway.ts'
import { wasDone } from '../gateway/reply.ts'

/** One outside service as the vault knows it. */
interface Binding {
  provider: string
  has_token: boolean
  /** "active" when usable; anything else means expired or revoked. */
  status?: string
  scopes?: string[]
}

const STATUS_TIMEOUT_MS = 8000
const EXCHANGE_TIMEOUT_MS = 20_000
const STORE_TIMEOUT_MS = 10_000

const REFUSALS = {
  en: {
    unreached: "Couldn't reach Ombrel — check your connection and try again.",
    signedOut: 'Not signed in — sign in to Ombrel first.',
    notStored: 'Not signed in',
    notDisconnected: "Couldn't disconnect just now — try again in a moment.",
  },
  zh: {
    unreached: '连不上 Ombrel，请检查网络后再试。',
    signedOut: '还没有登录，请先登录 Ombrel。',
    notStored: '还没有登录',
    notDisconnected: '暂时没能断开，过一会儿再试。',
  },
}

const refuse = (why: keyof typeof REFUSALS.en): WriteResult => ({
  ok: false,
  error: REFUSALS[resolveUiLanguage()][why],
})

/** Returns null when the vault can't be asked. This doesn't mean that nothing is connected. */
export async function getConnections(): Promise<string[] | null> {
  const bindings = await fetchBindings()
  return bindings?.map((binding) => binding.provider) ?? null
}

export async function getExpiredConnections(): Promise<string[] | null> {
  const bindings = await fetchBindings()
  const expired = bindings?.filter((binding) => binding.status && binding.status !== 'active')
  return expired?.map((binding) => binding.provider) ?? null
}

export async function getConnectionScopes(): Promise<Record<string, string[]>> {
  const bindings = (await fetchBindings()) ?? []
  return Object.fromEntries(bindings.map((binding) => [binding.provider, binding.scopes ?? []]))
}

export async function disconnectProvider(provider: string): Promise<WriteResult> {
  if (!(await userJwt())) return refuse('signedOut')
  try {
    const response = await callVault({ action: 'disconnect', provider }, STATUS_TIMEOUT_MS)
    if (await wasDone(response)) return { ok: true }
    return refuse('notDisconnected')
  } catch {
    return refuse('unreached')
  }
}

/** Exchanges the code that a provider has given for a token, which stays in the vault. */
export async function exchangeOAuthCode(
  provider: string,
  code: string,
  redirectUri: string,
  codeVerifier?: string,
): Promise<WriteResult> {
  if (!(await userJwt())) return refuse('signedOut')
  const exchange = {
    action: 'oauth_exchange',
    provider,
    code,
    redirect_uri: redirectUri,
    code_verifier: codeVerifier,
  }
  try {
    const response = await callVault(exchange, EXCHANGE_TIMEOUT_MS)
    const answer = (await response.json()) as { success?: unknown; error?: string } | null
    if (answer?.success === true) return { ok: true }
    return { ok: false, error: answer?.error || `vault HTTP ${response.status}` }
  } catch {
    return refuse('unreached')
  }
}

/** Stores an API key: one token, or a JSON text of named fields for a provider that needs several. */
export async function saveCredential(provider: string, credential: string): Promise<WriteResult> {
  if (!(await userJwt())) return refuse('notStored')
  const binding = { provider, access_token: credential, token_type: 'api_key', scopes: [] }
  try {
    const response = await callVault({ action: 'store', ...binding }, STORE_TIMEOUT_MS)
    if (!response.ok) {
      return { ok: false, error: `HTTP ${response.status} ${(await response.text()).slice(0, 140)}` }
    }
    return (await wasDone(response)) ? { ok: true } : refuse('unreached')
  } catch {
    return refuse('unreached')
  }
}

/** Returns the services for which the vault has a token; null when it can't be asked. */
async function fetchBindings(): Promise<Binding[] | null> {
  try {
    if (!(await getJwt())) return []
    const response = await callVault({ action: 'status' }, STATUS_TIMEOUT_MS)
    if (!response.ok) return null
    const { bindings } = (await response.json()) as { bindings: Binding[] }
    return bindings.filter((binding) => binding.has_token)
  } catch {
    return null
  }
}

function userJwt(): Promise<string> {
  return getJwt().catch(() => '')
}

function callVault(body: Record<string, unknown>, timeoutMs: number): Promise<Response> {
  const headers = { apikey: VAULT_PUBLIC_KEY, 'Content-Type': 'application/json' }
  return withToken(headers, async (authorized) =>
    fetch(`${VAULT_URL}/functions/v1/credential-vault`, {
      method: 'POST',
      headers: await authorized,
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(timeoutMs),
    }),
  )
}
