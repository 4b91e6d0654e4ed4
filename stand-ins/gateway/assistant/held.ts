// Asks the user to approve calls that the application holds back. The application itself shows these calls.

import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import type { Talk } from './talk.ts'

export const askForWord = (language: InterfaceLanguage) =>
  textIn(language, { en: 'Shall I do that?', zh: '要我这样做吗？' })

export function showHeld({ language }: Talk): string {
  const chips = textIn(language, {
    en: '>>> Yes, go ahead\n>>> No, leave it',
    zh: '>>> 好的，做吧\n>>> 先不用',
  })
  return `${askForWord(language)}\n\n${chips}`
}
