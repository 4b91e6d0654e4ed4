// In which language to answer what somebody has written.

import type { InterfaceLanguage } from '../interface-language.ts'
import { CHINESE_CHARACTER, HAN, KANA } from './east-asian.ts'

/** As much as tells Chinese from Japanese, in which other letters outnumber the characters that both have. */
const TELLING_CHARS = 400

const CHINESE_OR_KANA = new RegExp(`[${KANA}${HAN}]`, 'g')

/** Whether a text holds Chinese: the test that chooses the language of replies. */
export function hasCjk(text: string): boolean {
  const first = text.search(CHINESE_CHARACTER)
  if (first < 0) return false
  const start = Math.max(0, first - TELLING_CHARS / 2)
  const letters = text.slice(start, start + TELLING_CHARS).match(CHINESE_OR_KANA) ?? []
  return 2 * letters.filter((letter) => letter < '\u3100').length <= letters.length
}

/** The language in which to speak to whoever wrote this text. */
export function languageOfText(text: string): InterfaceLanguage {
  return hasCjk(text) ? 'zh' : 'en'
}

const OPENING = new RegExp(`[${HAN}]|[a-z]{2}`)

/** The language of a line that the user wrote, by how it begins: names and terms of the other one may follow. */
export function languageOfOpening(text: string): InterfaceLanguage {
  const [first = ''] = OPENING.exec(text) ?? []
  return languageOfText(first)
}
