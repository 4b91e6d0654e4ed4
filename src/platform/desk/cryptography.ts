// Node takes 5 ms to load its cryptography, which is more than everything else before the first page. So the desk loads it only
// when a function of it is called, and the first page does without.

import { closeSync, openSync, readSync } from 'node:fs'

export const cryptography = () => process.getBuiltinModule('node:crypto')

/** Returns a text that nobody can guess, of random bytes from the system. */
export function secretText(): string {
  const bytes = Buffer.alloc(24)
  const source = openSync('/dev/urandom', 'r')
  readSync(source, bytes)
  closeSync(source)
  return bytes.toString('base64url')
}

/** Compares two texts in a time that doesn't tell how much of them is the same. */
export function isSameSecret(one: string, other: string): boolean {
  if (one.length !== other.length) return false
  let difference = 0
  for (let place = 0; place < one.length; place++) {
    difference |= one.charCodeAt(place) ^ other.charCodeAt(place)
  }
  return difference === 0
}
