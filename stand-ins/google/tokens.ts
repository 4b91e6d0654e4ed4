// The tokens say whose they are, so that the tool and the gateway needn't share a memory.

import { randomUUID } from 'node:crypto'

const encode = (email: string) =>
  Buffer.from(JSON.stringify({ email, id: randomUUID() })).toString('base64url')

/** The code that Google's page gives to the tool after the user has agreed. */
export const issueCode = (email: string) => `4/${encode(email)}`
export const issueRefreshToken = (email: string) => `1//${encode(email)}`
export const issueAccessToken = (email: string) => `ya29.${encode(email)}`

/** Returns the address of the user to whom a code or token belongs; null if it is none. */
export function ownerOf(token: string): string | null {
  const [, payload = ''] = /^(?:4\/|1\/\/|ya29\.)([\w-]+)$/.exec(token) ?? []
  try {
    return JSON.parse(Buffer.from(payload, 'base64url').toString()).email ?? null
  } catch {
    return null
  }
}
