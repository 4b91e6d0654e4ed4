// Decodes texts in UTF-8 and UTF-16, which can be recognised for sure. For all others see `legacy-encodings.ts`.

import { isUtf8 } from 'node:buffer'
import { markedEncoding } from '../../foundation/read-text.ts'

/** Returns null for a text in another encoding. The bytes may end in the middle of a character. */
export function plainText(bytes: Buffer): string | null {
  const encoding =
    markedEncoding(bytes) ?? utf16WithoutMark(bytes) ?? (isProbablyUtf8(bytes) ? 'utf-8' : null)
  return encoding && decodeAs(encoding, bytes)
}

/** Decodes a text, and turns all line breaks into line feeds. */
export function decodeAs(encoding: string, bytes: Buffer): string {
  // The replacement character at the end comes from a character that was cut off.
  const text = new TextDecoder(encoding).decode(bytes).replace(/\ufffd$/, '')
  return text.replace(/\r\n?/g, '\n')
}

/** Recognises UTF-16 by its zeros: each digit, space and line break has one, always at even or always at odd places. */
function utf16WithoutMark(bytes: Buffer): string | null {
  const zeros: [even: number, odd: number] = [0, 0]
  for (let at = bytes.indexOf(0); at >= 0; at = bytes.indexOf(0, at + 1)) zeros[at % 2]!++
  const [fewer, more] = zeros.toSorted((one, other) => one - other) as typeof zeros
  // UTF-16 is also valid UTF-8 only if the text is plain English. Then about every second byte is a zero.
  const least = bytes.length * (isUtf8(bytes) ? 0.25 : 0.01)
  if (more <= least || more < fewer * 10) return null
  return more === zeros[0] ? 'utf-16be' : 'utf-16le'
}

/** A text with a few damaged characters still counts as UTF-8. */
function isProbablyUtf8(bytes: Buffer): boolean {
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
