// Texts that say by themselves how they are stored: UTF-8 and UTF-16.

import { isUtf8 } from 'node:buffer'
import { markedEncoding } from '../../foundation/read-text.ts'

/** The text with plain line feeds; null when it is stored otherwise. The bytes may end within a letter. */
export function plainText(bytes: Buffer): string | null {
  const encoding =
    markedEncoding(bytes) ?? unmarkedWideEncoding(bytes) ?? (isMostlyUtf8(bytes) ? 'utf-8' : null)
  return encoding && decodeAs(encoding, bytes)
}

export function decodeAs(encoding: string, bytes: Buffer): string {
  // What is left of a letter that was cut is none.
  const text = new TextDecoder(encoding).decode(bytes).replace(/\ufffd$/, '')
  return text.replace(/\r\n?/g, '\n')
}

/** UTF-16 has a zero in each digit, space and line end, always on the same side. */
function unmarkedWideEncoding(bytes: Buffer): string | null {
  const zeros: [even: number, odd: number] = [0, 0]
  for (let at = bytes.indexOf(0); at >= 0; at = bytes.indexOf(0, at + 1)) zeros[at % 2]!++
  const [fewer, more] = zeros.toSorted((one, other) => one - other) as typeof zeros
  // Only plain English is valid UTF-8 too, and there every other byte is a zero.
  const least = bytes.length * (isUtf8(bytes) ? 0.25 : 0.01)
  if (more <= least || more < fewer * 10) return null
  return more === zeros[0] ? 'utf-16be' : 'utf-16le'
}

/** One damaged letter makes no other encoding. */
function isMostlyUtf8(bytes: Buffer): boolean {
  if (isUtf8(bytes)) return true
  const text = decodeAs('utf-8', bytes)
  let damaged = 0
  let sound = 0
  for (let at = 0; at < text.length; at++) {
    if (text[at] === '\ufffd') damaged++
    else if (text.charCodeAt(at) > 0x7f) sound++
  }
  return damaged * 2 <= sound
}
