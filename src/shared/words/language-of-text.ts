// Finds out whether to answer a text in Chinese or in English.

import type { InterfaceLanguage } from '../interface-language.ts'
import { CHINESE_CHARACTER, countHan, HAN, KANA } from './east-asian.ts'

/** This much of a text is enough to tell Chinese from Japanese, which has more kana than Chinese characters. */
const TELLING_CHARS = 400

const EACH_HAN = new RegExp(`[${HAN}]`, 'g')
const CHINESE_OR_KANA = new RegExp(`[${KANA}${HAN}]`, 'g')

/** Whether a text contains Chinese, and not only Japanese. */
export function hasChinese(text: string): boolean {
  const first = text.search(CHINESE_CHARACTER)
  if (first < 0) return false
  const start = Math.max(0, first - TELLING_CHARS / 2)
  const letters = text.slice(start, start + TELLING_CHARS).match(CHINESE_OR_KANA) ?? []
  return 2 * letters.filter((letter) => letter < '\u3100').length <= letters.length
}

/** One Chinese character counts as much as this many letters of other scripts. */
export const LETTERS_PER_HAN = 6
const ENGLISH_WORD =
  /\b(?:the|an?|and|or|but|to|of|in|on|at|for|with|from|about|is|are|was|were|be|been|do|does|did|can|could|would|should|will|you|your|i|we|they|it|this|that|what|how|why|when|where|please|my|me)\b/i

interface Letters {
  han: number
  others: number
}

export function lettersOf(text: string): Letters {
  const han = countHan(text)
  return { han, others: (text.match(/\p{L}/gu)?.length ?? 0) - han }
}

/** Whether a text is in English and only names somebody or something in Chinese. */
export function isEnglishWithNames(text: string, { han, others } = lettersOf(text)): boolean {
  return han * LETTERS_PER_HAN < others && ENGLISH_WORD.test(text.replace(EACH_HAN, ' '))
}

export const withoutAddresses = (text: string) => text.replace(/https?:\/\/\S*/gi, '')

/** No Chinese text has so many other letters for each of its characters. */
const LETTERS_OF_OTHER_TEXT = 30

/** The language in which to answer this text. */
export function languageOfText(text: string): InterfaceLanguage {
  if (!hasChinese(text)) return 'en'
  const words = withoutAddresses(text)
  const letters = lettersOf(words)
  const isForeign = letters.han * LETTERS_OF_OTHER_TEXT < letters.others || isEnglishWithNames(words, letters)
  return isForeign ? 'en' : 'zh'
}

const OPENING = new RegExp(`[${HAN}]|[a-z]{2}`)

/** The language of a line, judged by its beginning, since names and terms of the other language may follow. */
export function languageOfOpening(text: string): InterfaceLanguage {
  const [first = ''] = OPENING.exec(text) ?? []
  return languageOfText(first)
}
