// The languages of Ombrel's own texts. Each text is a record with one entry for each language, so that the type-checker lists
// what still has to be translated when a language is added here.

export const INTERFACE_LANGUAGES = ['en', 'zh'] as const

export type InterfaceLanguage = (typeof INTERFACE_LANGUAGES)[number]

/** One text, or a function that makes one, in each language. */
export type Texts<Text = string> = Record<InterfaceLanguage, Text>

/** What stands between the names in a list. */
export const BETWEEN_NAMES: Texts = { en: ', ', zh: '、' }

/** What stands between a label and what it labels, or between a speaker and their words. */
export const COLON: Texts = { en: ': ', zh: '：' }

/** Picks a text that is written where it is used. From a table of texts, take `TEXTS[language]`. */
export function textIn<Text>(language: InterfaceLanguage, texts: Texts<Text>): Text {
  return texts[language]
}

export function isInterfaceLanguage(value: unknown): value is InterfaceLanguage {
  return INTERFACE_LANGUAGES.some((language) => language === value)
}

/** The language in which Ombrel speaks to somebody whose own language has this code, such as "yue" or "pt-BR". */
export function languageOfCode(code: string): InterfaceLanguage {
  return /^(?:zh|yue|cmn)/i.test(code) ? 'zh' : 'en'
}
