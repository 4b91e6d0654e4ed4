// Decodes text files and web pages that older programs have written. They use many encodings, and usually don't say
// which.

import type { InterfaceLanguage } from '../../../shared/interface-language.ts'
import { guessEncoding } from './guess-encoding.ts'
import { decodeAs, plainText } from './plain-text.ts'

/** With fewer letters outside of ASCII, the guess of the encoding is uncertain. */
const ENOUGH_LETTERS = 40

/** The encodings of older programs, the most common first. */
const ENCODINGS = (
  'gb18030 shift_jis windows-1252 euc-kr windows-1251 windows-1250 big5 ' +
  'windows-1254 windows-1253 windows-1257 windows-1255 windows-1256 windows-874 macintosh'
).split(' ')

/** In these regions, files in other encodings come from all over the world, so the region doesn't help to guess. */
const ENGLISH_REGIONS = 'us gb ca au nz ie in sg za'.split(' ')

/**
 * Returns the text of a file that is neither UTF-8 nor UTF-16. If its encoding is uncertain, returns all plausible
 * texts, the likeliest first. `region` is the country from which the user's files come, as in "jp"; empty if it isn't known.
 */
export function possibleTexts(bytes: Buffer, region = ''): string[] {
  const usual = decodeAs(encodingOf(bytes), bytes)
  const letters = bytes.reduce((count, byte) => count + (byte > 0x7f ? 1 : 0), 0)
  if (letters >= ENOUGH_LETTERS) return [usual]
  const isRegionTelling = region !== '' && !ENGLISH_REGIONS.includes(region)
  const own = isRegionTelling ? decodeAs(encodingOf(bytes, region), bytes) : usual
  if (isRegionTelling && own === usual) return [usual]
  const texts = new Set([own, usual, ...ENCODINGS.map((encoding) => decodeAs(encoding, bytes))])
  const possible = [...texts].filter((text) => !IMPOSSIBLE_CHARACTERS.test(text))
  const plausible = MIXED_ALPHABETS.test(usual)
    ? possible
    : possible.filter((text) => !MIXED_ALPHABETS.test(text))
  return plausible.length > 0 ? plausible : [usual]
}

/**
 * In the old encoding of the Mac, these bytes are lower-case letters. On Windows they are signs or capitals, rare
 * inside a word.
 */
const MAC_LETTER = /[A-Za-z][\x80-\x84\x86-\x90\x98\x9f\xa7][a-z]/

/** Excel on a Mac still uses the old encoding of the Mac for tables, which `guessEncoding` doesn't know. */
function encodingOf(bytes: Buffer, region?: string): string {
  const encoding = guessEncoding(bytes, region)
  const isOfMac = encoding === 'windows-1252' && MAC_LETTER.test(bytes.toString('latin1'))
  return isOfMac ? 'macintosh' : encoding
}

/**
 * Returns the country from which the user's files come: the one in the language settings of this machine. If that one doesn't
 * help, somebody who uses Ombrel in Chinese most likely has Chinese files.
 */
export function likelyRegion(language: InterfaceLanguage): string {
  const { locale } = Intl.DateTimeFormat().resolvedOptions()
  const region = new Intl.Locale(locale).maximize().region?.toLowerCase() ?? ''
  return language === 'zh' && ['', ...ENGLISH_REGIONS].includes(region) ? 'cn' : region
}

/** Control characters and characters without a meaning. A text that contains them was decoded wrongly. */
const IMPOSSIBLE_CHARACTERS = /[\ufffd\x80-\x9f\ue000-\uf8ff]/
/** Latin letters next to those of another alphabet. Words with both are a sign of the wrong encoding. */
const MIXED_ALPHABETS = /[a-z](?!\p{Script=Latin})\p{L}|(?!\p{Script=Latin})\p{L}[a-z]/iu

const HEAD_BYTES = 4096

/** Decodes a web page, which may say at its beginning which encoding it has. */
export function decodeWebPage(bytes: Buffer, region = ''): string {
  const plain = plainText(bytes)
  if (plain !== null) return plain
  const head = bytes.toString('latin1', 0, HEAD_BYTES)
  const declared = /<meta\b[^<>]*\bcharset\s*=\s*["']?([\w-]+)/i.exec(head)?.[1] ?? ''
  const encoding = otherThanUtf8(declared)
  return encoding ? decodeAs(encoding, bytes) : possibleTexts(bytes, region)[0]!
}

/**
 * Returns null for an unknown encoding, and also for UTF-8: the caller has already found that the page isn't UTF-8, so
 * its statement is wrong.
 */
function otherThanUtf8(name: string): string | null {
  try {
    const { encoding } = new TextDecoder(name)
    return encoding === 'utf-8' ? null : encoding
  } catch {
    return null
  }
}
