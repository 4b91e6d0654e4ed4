// The desk's own words are in the language that the application speaks.

import { type InterfaceLanguage, type Texts, textIn } from '../../../shared/interface-language.ts'

let language: InterfaceLanguage = 'en'

export function speak(next: InterfaceLanguage): void {
  language = next
  document.documentElement.lang = next
}

export const say = (texts: Texts) => textIn(language, texts)
