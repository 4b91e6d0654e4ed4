// Text files and web pages as other programs wrote them: few old ones, and not all new ones, are UTF-8.

import { isUtf8 } from 'node:buffer'
import { markedEncoding } from '../../foundation/read-text.ts'

/**
 * The text of a file, with plain line feeds. The bytes may end in the middle of a character. `declared` is the encoding
 * that the text itself names.
 */
export function decodeForeign(bytes: Buffer, declared = ''): string {
  return decodeAs(encodingOf(bytes, declared), bytes).replace(/\r\n?/g, '\n')
}

const HEAD_BYTES = 4096

export function decodeWebPage(bytes: Buffer): string {
  const head = bytes.toString('latin1', 0, HEAD_BYTES)
  return decodeForeign(bytes, /<meta\b[^<>]*\bcharset\s*=\s*["']?([\w-]+)/i.exec(head)?.[1])
}

function decodeAs(encoding: string, bytes: Buffer): string {
  return new TextDecoder(encoding).decode(bytes, { stream: true })
}

function encodingOf(bytes: Buffer, declared: string): string {
  const wide = markedEncoding(bytes) ?? unmarkedWideEncoding(bytes)
  if (wide) return wide
  // What a page says of itself is often older than its text.
  return isMostlyUtf8(bytes) ? 'utf-8' : (knownEncoding(declared) ?? guessFrom(bytes))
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
  return damaged <= sound
}

function knownEncoding(name: string): string | null {
  try {
    const { encoding } = new TextDecoder(name)
    return encoding === 'utf-8' ? null : encoding
  } catch {
    return null
  }
}

/**
 * Chinese letters are pairs of bytes, in either encoding of other ranges. Accented letters mostly stand alone, and those
 * that don't, as in "süß", would be letters that hardly any Chinese text has.
 */
function guessFrom(bytes: Buffer): string {
  let pairs = 0
  let highPairs = 0
  let usualInBig5 = 0
  let usualInGb = 0
  for (let at = 0; at < bytes.length - 1; at++) {
    const first = bytes[at]!
    if (first < 0x80) continue
    const second = bytes[++at]!
    pairs++
    if (second > 0xa0) highPairs++
    if (first > 0xa0 && first < 0xc7) usualInBig5++
    if (first > 0xa0 && first < 0xd8 && second > 0xa0) usualInGb++
  }
  if (usualInBig5 > pairs * 0.9 && highPairs > pairs / 4 && highPairs < pairs) return 'big5'
  return usualInGb < pairs / 2 ? 'windows-1252' : 'gb18030'
}
