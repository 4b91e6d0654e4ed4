/*
 * Turns a span in milliseconds into short text in the interface language.
 */
import { type InterfaceLanguage, textIn } from '../../src/shared/interface-language.ts'

const SECOND_MS = 1000

/** Returns "45s" or "3m 07s". */
export function workedFor(ms: number, language: InterfaceLanguage): string {
  // Negative spans count as 0, and part seconds are dropped: 187,900 ms gives 187 s, so "3m 07s".
  // An hour reads "60m 00s".
  const seconds = Math.floor(Math.max(0, ms) / SECOND_MS)
  if (seconds < 60) return textIn(language, { en: `${seconds}s`, zh: `${seconds} 秒` })
  const minutes = Math.floor(seconds / 60)
  const rest = String(seconds % 60).padStart(2, '0')
  return textIn(language, { en: `${minutes}m ${rest}s`, zh: `${minutes} 分 ${rest} 秒` })
}
