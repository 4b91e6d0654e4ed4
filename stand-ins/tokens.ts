// Makes and reads the tokens of signed-in users, for the stand-ins of the gateway and the local service. They have the form of
// the real tokens, but no signature: everybody can sign in as anybody.

import { createHash } from 'node:crypto'

export interface Account {
  userId: string
  email: string
  name: string
}

const HOUR_MS = 3_600_000

export function accountFor(name: string, email: string): Account {
  const address = email.trim().toLowerCase()
  const id = createHash('sha256').update(address).digest('hex')
  const userId = [id.slice(0, 8), id.slice(8, 12), id.slice(12, 16), id.slice(16, 20), id.slice(20, 32)].join(
    '-',
  )
  return { userId, email: address, name: name.trim() }
}

export function issueToken(account: Account, livesMs = HOUR_MS): string {
  const now = Date.now()
  const claims = {
    sub: account.userId,
    email: account.email,
    iat: Math.floor(now / 1000),
    exp: Math.floor((now + livesMs) / 1000),
    user_metadata: { full_name: account.name },
  }
  return [encode({ alg: 'none', typ: 'JWT' }), encode(claims), 'stand-in'].join('.')
}

/** The account that a token names; null if the text isn't a token. */
export function readToken(token: string): (Account & { expiresAt: number }) | null {
  try {
    const claims = JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString('utf8'))
    if (typeof claims.sub !== 'string' || typeof claims.email !== 'string') return null
    return {
      userId: claims.sub,
      email: claims.email,
      name: String(claims.user_metadata?.full_name ?? ''),
      expiresAt: Number(claims.exp ?? 0) * 1000,
    }
  } catch {
    return null
  }
}

function encode(value: unknown): string {
  return Buffer.from(JSON.stringify(value)).toString('base64url')
}
