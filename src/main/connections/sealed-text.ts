// Texts with secrets, as they are stored in files: encrypted by the keychain of this machine.

import { desktop } from '../../platform/desktop.ts'

const ENCRYPTED = 'k1:'
/** The form of a text on a machine without a keychain. Only the permissions of its file protect it. */
const READABLE = 'p1:'

const RETRY_MS = 30_000
const MOST_KNOWN = 200

/**
 * What the keychain has opened, by the sealed text. It is slow, and some of these texts are needed many times a second.
 * A text that it couldn't open is tried again after a while, since the keychain may only have been locked.
 */
const known = new Map<string, { text: string | null; until: number }>()

/** Never throws, so that a text can also be stored where no keychain works. */
export function seal(text: string): string {
  try {
    if (desktop.keychain.isAvailable()) {
      return ENCRYPTED + Buffer.from(desktop.keychain.seal(text)).toString('base64')
    }
  } catch {
    // The keychain may be locked, or the user has refused access to it.
  }
  return READABLE + Buffer.from(text, 'utf8').toString('base64')
}

/** Returns null for a text that this machine can't open, at least not now. */
export function unseal(sealed: unknown): string | null {
  if (typeof sealed !== 'string') return null
  const bytes = () => Buffer.from(sealed.slice(ENCRYPTED.length), 'base64')
  if (sealed.startsWith(READABLE)) return bytes().toString('utf8')
  if (!sealed.startsWith(ENCRYPTED)) return null
  const earlier = known.get(sealed)
  if (earlier && earlier.until > Date.now()) return earlier.text
  const text = opened(bytes())
  known.delete(sealed)
  known.set(sealed, { text, until: text === null ? Date.now() + RETRY_MS : Number.POSITIVE_INFINITY })
  if (known.size > MOST_KNOWN) known.delete(known.keys().next().value!)
  return text
}

function opened(bytes: Buffer): string | null {
  try {
    return desktop.keychain.isAvailable() ? desktop.keychain.unseal(bytes) : null
  } catch {
    return null
  }
}
