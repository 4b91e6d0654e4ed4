// The desk opens the whole bridge to whoever holds the key of its link. Its page keeps the key in the storage of its
// own origin and shows it with each request. A cookie would go along by itself, but to every port of this machine, and
// another user may listen at one of them.

import { createHmac, timingSafeEqual } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import type { Place } from './desk-place.ts'

export interface Admission {
  /** The address of the desk, without a slash at its end. */
  origin: string
  /** It comes from the desk's own pages, or from a link that somebody follows. */
  isOurs(request: IncomingMessage): boolean
  /** It shows the key too. */
  isAdmitted(request: IncomingMessage): boolean
  /** Shows that this process knows the key, without telling it. */
  prove(question: string): Buffer
}

export function createAdmission({ port, secret }: Place): Admission {
  const host = `127.0.0.1:${port}`
  const origin = `http://${host}`

  function isOurs({ method, headers }: IncomingMessage): boolean {
    // Another name for this address is how a foreign site gets around the browser's rules for origins.
    if (headers.host !== host) return false
    if (headers.origin !== undefined) return headers.origin === origin
    if (method !== 'GET' && method !== 'HEAD') return false
    const site = headers['sec-fetch-site'] ?? 'none'
    return site === 'same-origin' || site === 'none' || headers['sec-fetch-dest'] === 'document'
  }

  function isKey(shown: string | null | undefined): boolean {
    const [given, wanted] = [Buffer.from(shown ?? ''), Buffer.from(secret)]
    return given.length === wanted.length && timingSafeEqual(given, wanted)
  }

  return {
    origin,
    isOurs,
    isAdmitted: (request) =>
      isOurs(request) && isKey(URL.parse(request.url!, origin)?.searchParams.get('key')),
    prove: (question) => createHmac('sha256', secret).update(question).digest(),
  }
}
