// The languages that Ombrel itself speaks. Each of its texts is a record with one entry for each of them, so that the
// type-checker lists what is still to be translated once a language is added here.

import { hasCjk } from './text.ts'
import { HAN } from './words/east-asian.ts'

export const INTERFACE_LANGUAGES = ['en', 'zh'] as const

export type InterfaceLanguage = (typeof INTERFACE_LANGUAGES)[number]

/** One text, or whatever makes one, in each language. */
export type Texts<Text = string> = Record<InterfaceLanguage, Text>

/** The text for whoever is spoken to in this language. */
export function textIn<Text>(language: InterfaceLanguage, texts: Texts<Text>): Text {
  return texts[language]
}

export function isInterfaceLanguage(value: unknown): value is InterfaceLanguage {
  return INTERFACE_LANGUAGES.some((language) => language === value)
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

/** The language in which to speak to somebody who speaks the one of this code, such as "yue" or "pt-BR". */
export function languageOfCode(code: string): InterfaceLanguage {
  return /^(?:zh|yue|cmn)/i.test(code) ? 'zh' : 'en'
}
