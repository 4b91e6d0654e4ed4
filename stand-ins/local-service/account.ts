import { json, type Routes } from '../serving.ts'
import { readToken } from '../tokens.ts'
import { inStandIn, readJson, writeWhole } from './data-folder.ts'
import { log } from './log.ts'

interface Session {
  token: string
  refresh_token?: string
}

const RENEW_BEFORE_MS = 60_000

// The first session is the active one. When it signs out, the next becomes active.
const FILE = () => inStandIn('accounts.json')

function sessions(): Session[] {
  return readJson<Session[]>(FILE()) ?? []
}

function keep(list: Session[]): void {
  writeWhole(FILE(), JSON.stringify(list, null, 2), 0o600)
}

/** The signed-in account; null if nobody is signed in. */
export function account() {
  const active = sessions()[0]
  return active ? readToken(active.token) : null
}

/** The token for the gateway. It is renewed if it is about to expire. */
async function gatewayToken(): Promise<string | null> {
  const active = sessions()[0]
  if (!active) return null
  const endsAt = readToken(active.token)?.expiresAt ?? 0
  if (endsAt - Date.now() < RENEW_BEFORE_MS) await renew()
  return sessions()[0]?.token ?? null
}

async function renew(): Promise<void> {
  const active = sessions()[0]
  if (!active?.refresh_token) return
  try {
    const { refresh_token } = active
    const renewed = (await ask(`${process.env.OMBREL_AI_GATEWAY_URL}/auth/refresh`, {
      refresh_token,
    })) as Session
    keep([renewed, ...sessions().slice(1)])
  } catch (error) {
    log(`the session could not be renewed: ${(error as Error).message}`, 'WARN')
  }
}

/** Tells the gateway how many seconds were transcribed. The real hosted transcription counts them itself. */
export async function reportUsage(seconds: number): Promise<void> {
  const token = await gatewayToken()
  const { OMBREL_AI_GATEWAY_URL: gateway } = process.env
  if (!token || !gateway) return
  await ask(`${gateway}/v1/transcribed`, { seconds }, token).catch((error: Error) => {
    log(`the usage was not reported: ${error.message}`, 'WARN')
  })
}

/** The services for which the vault has credentials of the account. */
export async function connections(): Promise<string[]> {
  const token = await gatewayToken()
  const { OMBREL_VAULT_URL: vault } = process.env
  if (!token || !vault) return []
  const answer = await ask(`${vault}/functions/v1/credential-vault`, { action: 'status' }, token).catch(
    () => null,
  )
  const { bindings = [] } = (answer ?? {}) as { bindings?: { provider: string; status: string }[] }
  return bindings.filter((one) => one.status === 'active').map((one) => one.provider)
}

async function ask(address: string, body: unknown, token = ''): Promise<unknown> {
  const answer = await fetch(address, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(5000),
  })
  if (!answer.ok) throw new Error(`status ${answer.status}`)
  return answer.json()
}

const signedOut = () => json({ error: 'signed_out', message: 'Nobody is signed in.' }, 401)

async function answerToken() {
  const jwt = await gatewayToken()
  return jwt ? json({ jwt }) : signedOut()
}

export const accountRoutes: Routes = {
  'GET /v1/me': () => {
    const who = account()
    return who ? json({ signed_in: true, user_id: who.userId, email: who.email }) : signedOut()
  },
  'GET /v1/auth/jwt': answerToken,
  'POST /v1/auth/jwt/refresh': async () => {
    await renew()
    return answerToken()
  },
  'POST /v1/auth/session': ({ fields }) => {
    const token = String(fields.token ?? '')
    const who = readToken(token)
    if (!who) return json({ message: 'That is no session token.' }, 400)
    const others = sessions().filter((one) => readToken(one.token)?.userId !== who.userId)
    const refresh = typeof fields.refresh_token === 'string' ? { refresh_token: fields.refresh_token } : {}
    keep([{ token, ...refresh }, ...others])
    log('a session was installed')
    return json({ ok: true })
  },
  'POST /v1/auth/logout': () => {
    const left = sessions().slice(1)
    keep(left)
    return json({ accounts: left.length })
  },
}
