/*
 * Keeps the signed-in sessions in a JSON file and answers the routes that install, read, renew and
 * drop them. The order of the list is the only state: its first entry supplies the account and the
 * gateway token. Nothing is cached, so a change to the file counts from the next call. Renewal
 * goes through the gateway, and its failure is logged while the old session stays.
 */
import { json, type Routes } from '../serving.ts'
import { readToken } from '../tokens.ts'
import { inData, readJson, writeWhole } from './data-folder.ts'
import { log } from './log.ts'

interface Session {
  token: string
  refresh_token?: string
}

const RENEW_BEFORE_MS = 60_000

// The first session is the active one; the others wait behind it until it signs out.
const FILE = () => inData('daemon.accounts.json')

function sessions(): Session[] {
  return readJson<Session[]>(FILE()) ?? []
}

function keep(list: Session[]): void {
  writeWhole(FILE(), JSON.stringify(list, null, 2), 0o600)
}

/** The signed-in account, or null. */
export function account() {
  const active = sessions()[0]
  return active ? readToken(active.token) : null
}

/** The token for the gateway, renewed when it is about to end. */
export async function gatewayToken(): Promise<string | null> {
  const active = sessions()[0]
  if (!active) return null
  const endsAt = readToken(active.token)?.expiresAt ?? 0
  // With 45 seconds left, 45,000 is below 60,000 and the token is renewed; with 90 seconds it
  // isn't. A token without a readable end counts as 0, so each call tries.
  if (endsAt - Date.now() < RENEW_BEFORE_MS) await renew()
  // Read again, since renew puts a new session in the file. After a failed renewal this is still
  // the old token.
  return sessions()[0]?.token ?? null
}

async function renew(): Promise<void> {
  const active = sessions()[0]
  if (!active?.refresh_token) return
  try {
    const answer = await fetch(`${process.env.OMBREL_AI_GATEWAY_URL}/auth/refresh`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ refresh_token: active.refresh_token }),
      signal: AbortSignal.timeout(5000),
    })
    if (!answer.ok) throw new Error(`status ${answer.status}`)
    const renewed = (await answer.json()) as Session
    keep([renewed, ...sessions().slice(1)])
  } catch (error) {
    log(`the session could not be renewed: ${(error as Error).message}`, 'WARN')
  }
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
    // Signing in again replaces the user's entry instead of adding a second: with A and B in the
    // list, a new session for B gives B, A.
    const others = sessions().filter((one) => readToken(one.token)?.userId !== who.userId)
    const refresh = typeof fields.refresh_token === 'string' ? { refresh_token: fields.refresh_token } : {}
    keep([{ token, ...refresh }, ...others])
    log('a session was installed')
    return json({ ok: true })
  },
  'POST /v1/auth/logout': () => {
    // The next session becomes the active one. With an empty list this stays empty and reports 0.
    const left = sessions().slice(1)
    keep(left)
    return json({ accounts: left.length })
  },
}
