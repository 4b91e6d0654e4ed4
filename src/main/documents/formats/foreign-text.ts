// Text files and web pages of older programs, which store letters in a way of their own.

import { guessEncoding } from './guess-encoding.ts'
import { decodeAs, plainText } from './plain-text.ts'

/** Fewer letters outside of English don't tell in which encoding they are. */
const TELLING_LETTERS = 40

/** In which older programs store texts, by language: the most common first. */
const ENCODINGS = (
  'gb18030 shift_jis windows-1252 euc-kr windows-1251 windows-1250 big5 ' +
  'windows-1254 windows-1253 windows-1257 windows-1255 windows-1256 windows-874 macintosh'
).split(' ')

/** Where most files of others come from everywhere. */
const ENGLISH = 'us gb ca au nz ie in sg za'.split(' ')

/** The text of a file that is none of `plainText`. Where that can't be told for sure, all that it may be, the likeliest first. */
export function readingsOf(bytes: Buffer, region = ownRegion()): string[] {
  const usual = decodeAs(encodingOf(bytes), bytes)
  const letters = bytes.reduce((count, byte) => count + (byte > 0x7f ? 1 : 0), 0)
  if (letters >= TELLING_LETTERS) return [usual]
  const isElsewhere = region !== '' && !ENGLISH.includes(region)
  const own = isElsewhere ? decodeAs(encodingOf(bytes, region), bytes) : usual
  if (isElsewhere && own === usual) return [usual]
  const readings = new Set([own, usual, ...ENCODINGS.map((encoding) => decodeAs(encoding, bytes))])
  const possible = [...readings].filter((text) => !NO_TEXT.test(text))
  const plausible = MIXED.test(usual) ? possible : possible.filter((text) => !MIXED.test(text))
  return plausible.length > 0 ? plausible : [usual]
}

/** Within a word they are letters of a Mac, and signs or capitals on Windows. */
const MAC_LETTER = /[A-Za-z][\x80-\x84\x86-\x90\x98\x9f\xa7][a-z]/

/** Excel still stores tables in the old way of the Mac there, of which the detector doesn't know. */
function encodingOf(bytes: Buffer, region?: string): string {
  const encoding = guessEncoding(bytes, region)
  const isOfMac = encoding === 'windows-1252' && MAC_LETTER.test(bytes.toString('latin1'))
  return isOfMac ? 'macintosh' : encoding
}

/** Where this machine is. */
function ownRegion(): string {
  const { locale } = Intl.DateTimeFormat().resolvedOptions()
  return new Intl.Locale(locale).maximize().region?.toLowerCase() ?? ''
}

/** Control characters, and those that no alphabet has. */
const NO_TEXT = /[\ufffd\x80-\x9f\ue000-\uf8ff]/
/** No word has letters of two alphabets. */
const MIXED = /[a-z](?!\p{Script=Latin})\p{L}|(?!\p{Script=Latin})\p{L}[a-z]/iu

const HEAD_BYTES = 4096

export function decodeWebPage(bytes: Buffer): string {
  const plain = plainText(bytes)
  if (plain !== null) return plain
  const head = bytes.toString('latin1', 0, HEAD_BYTES)
  const declared = /<meta\b[^<>]*\bcharset\s*=\s*["']?([\w-]+)/i.exec(head)?.[1] ?? ''
  const encoding = knownEncoding(declared)
  return encoding ? decodeAs(encoding, bytes) : readingsOf(bytes)[0]!
}

/** What a page says of itself is often older than its text, which was looked at for UTF-8 before. */
function knownEncoding(name: string): string | null {
  try {
    const { encoding } = new TextDecoder(name)
    return encoding === 'utf-8' ? null : encoding
  } catch {
    return null
  }
}
