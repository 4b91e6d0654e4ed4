// Finds out whether to answer a text in Chinese or in English.

import type { InterfaceLanguage } from '../interface-language.ts'
import { CHINESE_CHARACTER, HAN, KANA } from './east-asian.ts'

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

/** The language in which to answer this text. */
export function languageOfText(text: string): InterfaceLanguage {
  return hasChinese(text) ? 'zh' : 'en'
}

const OPENING = new RegExp(`[${HAN}]|[a-z]{2}`)

/** The language of a line, judged by its beginning, since names and terms of the other language may follow. */
export function languageOfOpening(text: string): InterfaceLanguage {
  const [first = ''] = OPENING.exec(text) ?? []
  return languageOfText(first)
}
