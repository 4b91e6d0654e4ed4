// Decides which requests the desk's server answers. Whoever has the key of the link can use the whole bridge. The desk's page
// stores the key for its own origin and sends it with each request. A cookie would be simpler, but browsers send cookies to
// all ports of the machine, and another user may listen at one of them.

import type { IncomingMessage } from 'node:http'
import { cryptography, isSameSecret } from '../cryptography.ts'
import type { Place } from './desk-place.ts'

export interface Admission {
  /** The address of the desk, without a slash at its end. */
  origin: string
  /** Whether a request comes from the desk's own pages, or from a link that the user has clicked. */
  isOurs(request: IncomingMessage): boolean
  /** Whether a request comes from there and also has the key. */
  isAdmitted(request: IncomingMessage): boolean
  /** A proof that this process knows the key, which doesn't reveal it. */
  prove(question: string): Buffer
}

export function createAdmission({ port, secret }: Place): Admission {
  const host = `127.0.0.1:${port}`
  const origin = `http://${host}`

  function isOurs({ method, headers }: IncomingMessage): boolean {
    // A foreign site could give its own name this address, and so get around the browser's rules for origins.
    if (headers.host !== host) return false
    if (headers.origin !== undefined) return headers.origin === origin
    if (method !== 'GET' && method !== 'HEAD') return false
    const site = headers['sec-fetch-site'] ?? 'none'
    return site === 'same-origin' || site === 'none' || headers['sec-fetch-dest'] === 'document'
  }

  return {
    origin,
    isOurs,
    isAdmitted: (request) =>
      isOurs(request) && isSameSecret(URL.parse(request.url!, origin)?.searchParams.get('key') ?? '', secret),
    prove: (question) => cryptography().createHmac('sha256', secret).update(question).digest(),
  }
}
