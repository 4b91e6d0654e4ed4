// The desk opens the whole bridge to whoever reaches it. It answers the browser that came with the secret link, and
// that browser only for the desk's own pages: a foreign page in it may point here, but gets nothing.

import { timingSafeEqual } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import type { Place } from './place.ts'

const COOKIE_SECONDS = 365 * 24 * 60 * 60

export interface Admission {
  /** The address of the desk, without a slash at its end. */
  origin: string
  isAdmitted(request: IncomingMessage): boolean
  /** The way in: the link with the secret. The cookie that lets further requests in comes with the answer. */
  isInvited(request: IncomingMessage): boolean
  cookie: string
}

export function createAdmission({ port, secret }: Place): Admission {
  const host = `127.0.0.1:${port}`
  const origin = `http://${host}`
  // Browsers keep one set of cookies for all ports of a machine.
  const cookieName = `desk-${port}`

  function isOurs({ method, headers }: IncomingMessage): boolean {
    // Another name for this address is how a foreign site gets around the browser's rules for origins.
    if (headers.host !== host) return false
    if (headers.origin !== undefined) return headers.origin === origin
    if (method !== 'GET' && method !== 'HEAD') return false
    // Pages of other ports count as the same site, and the browser hands them the cookie. Following a link is fine.
    const site = headers['sec-fetch-site'] ?? 'none'
    return site === 'same-origin' || site === 'none' || headers['sec-fetch-dest'] === 'document'
  }

  return {
    origin,
    isAdmitted(request) {
      const cookies = (request.headers.cookie ?? '').split('; ')
      const shown = cookies
        .find((cookie) => cookie.startsWith(`${cookieName}=`))
        ?.slice(cookieName.length + 1)
      return isOurs(request) && isSecret(shown)
    },
    isInvited(request) {
      const shown = new URL(request.url!, origin).searchParams.get('key')
      return isOurs(request) && isSecret(shown)
    },
    cookie: `${cookieName}=${secret}; Path=/; HttpOnly; SameSite=Strict; Max-Age=${COOKIE_SECONDS}`,
  }

  function isSecret(shown: string | null | undefined): boolean {
    const [given, wanted] = [Buffer.from(shown ?? ''), Buffer.from(secret)]
    return given.length === wanted.length && timingSafeEqual(given, wanted)
  }
}
