// Finds out whether to answer a text in Chinese or in English.

import type { InterfaceLanguage } from '../interface-language.ts'
import { CHINESE_CHARACTER, countHan, HAN, KANA } from './east-asian.ts'

/** This much of a text is enough to tell Chinese from Japanese, which has more kana than Chinese characters. */
const TELLING_CHARS = 400

const CHINESE_OR_KANA = new RegExp(`[${KANA}${HAN}]`, 'g')

/** Whether a text contains Chinese, and not only Japanese. */
export function hasChinese(text: string): boolean {
  const first = text.search(CHINESE_CHARACTER)
  if (first < 0) return false
  const start = Math.max(0, first - TELLING_CHARS / 2)
  const letters = text.slice(start, start + TELLING_CHARS).match(CHINESE_OR_KANA) ?? []
  return 2 * letters.filter((letter) => letter < '\u3100').length <= letters.length
}

/** With fewer letters in other scripts, a text may well be Chinese with some names and terms. */
const FEWEST_FOREIGN = 60
/** One Chinese character says as much as this many letters. */
export const LETTERS_PER_HAN = 6

export const withoutAddresses = (text: string) => text.replace(/https?:\/\/\S*/gi, '')

/** How many Chinese characters a text has, and how many letters of other scripts. */
export function lettersOf(text: string): { han: number; others: number } {
  const han = countHan(text)
  return { han, others: (text.match(/\p{L}/gu)?.length ?? 0) - han }
}

/** The language in which to answer this text. A long one can name somebody in Chinese without being Chinese. */
export function languageOfText(text: string): InterfaceLanguage {
  if (!hasChinese(text)) return 'en'
  const han = countHan(text)
  const { others } = lettersOf(withoutAddresses(text))
  return others >= FEWEST_FOREIGN && han * LETTERS_PER_HAN < others ? 'en' : 'zh'
}

const OPENING = new RegExp(`[${HAN}]|[a-z]{2}`)

/** The language of a line, judged by its beginning, since names and terms of the other language may follow. */
export function languageOfOpening(text: string): InterfaceLanguage {
  const [first = ''] = OPENING.exec(text) ?? []
  return languageOfText(first)
}
