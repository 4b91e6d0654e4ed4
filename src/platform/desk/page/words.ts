// The desk's own words are in the language that the application speaks.

import { type InterfaceLanguage, type Texts, textIn } from '../../../shared/interface-language.ts'

let language: InterfaceLanguage = 'en'

export function speak(next: InterfaceLanguage): void {
  document.documentElement.lang = next
  if (next === language) return
  language = next
  for (const element of document.querySelectorAll<HTMLElement>('[data-zh]')) {
    const label = say(element.dataset as Texts)
    if (element.title === element.ariaLabel) element.title = label
    element.ariaLabel = label
  }
}

export const say = (texts: Texts) => textIn(language, texts)

/** The properties of an element that stays while the language changes, and whose label then changes too. */
export const labelled = (texts: Texts) => ({ ariaLabel: say(texts), data: { ...texts } })
