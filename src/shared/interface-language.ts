// The languages that Ombrel itself speaks. Each of its texts is a record with one entry for each of them, so that the
// type-checker lists what is still to be translated once a language is added here.

export const INTERFACE_LANGUAGES = ['en', 'zh'] as const

export type InterfaceLanguage = (typeof INTERFACE_LANGUAGES)[number]

/** One text, or whatever makes one, in each language. */
export type Texts<Text = string> = Record<InterfaceLanguage, Text>

/** For a text that is written where it is used. Tables of texts are asked by the language itself: `TEXTS[language]`. */
export function textIn<Text>(language: InterfaceLanguage, texts: Texts<Text>): Text {
  return texts[language]
}

export function isInterfaceLanguage(value: unknown): value is InterfaceLanguage {
  return INTERFACE_LANGUAGES.some((language) => language === value)
}

/** The language in which to speak to somebody who speaks the one of this code, such as "yue" or "pt-BR". */
export function languageOfCode(code: string): InterfaceLanguage {
  return /^(?:zh|yue|cmn)/i.test(code) ? 'zh' : 'en'
}
