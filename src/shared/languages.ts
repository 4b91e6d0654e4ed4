// The languages that Ombrel knows: their names, which of them can be spoken in a meeting, and in which of them its summary can
// be written.

import { type InterfaceLanguage, textIn } from './interface-language.ts'

interface Language {
  /** The name in the language itself. */
  name: string
  /** The name in prompts. */
  english: string
  /** The name in lists of spoken languages, if it is another one there. */
  listed?: string
  /** The name on chips, if `name` isn't right for them. */
  chip?: string
}

/** The languages by the codes that files and the transcriber use. */
const LANGUAGES = new Map<string, Language>([
  ['en', { name: 'English', english: 'English' }],
  ['zh', { name: '中文', english: 'Chinese', listed: 'Mandarin (中文)' }],
  ['zh-Hans', { name: '简体中文', english: 'Simplified Chinese' }],
  ['zh-Hant', { name: '繁體中文', english: 'Traditional Chinese' }],
  ['yue', { name: '粤语', english: 'Cantonese', listed: 'Cantonese (粤语)', chip: '粵語' }],
  ['ja', { name: '日本語', english: 'Japanese', listed: 'Japanese (日本語)' }],
  ['ko', { name: '한국어', english: 'Korean' }],
  ['es', { name: 'Español', english: 'Spanish' }],
  ['fr', { name: 'Français', english: 'French' }],
  ['de', { name: 'Deutsch', english: 'German' }],
  ['pt', { name: 'Português', english: 'Portuguese' }],
  ['it', { name: 'Italiano', english: 'Italian' }],
  ['ru', { name: 'Русский', english: 'Russian' }],
  ['nl', { name: 'Nederlands', english: 'Dutch' }],
  ['hi', { name: 'हिन्दी', english: 'Hindi' }],
  ['vi', { name: 'Tiếng Việt', english: 'Vietnamese' }],
  ['th', { name: 'ภาษาไทย', english: 'Thai' }],
  ['id', { name: 'Bahasa Indonesia', english: 'Indonesian', chip: 'Indonesia' }],
  ['ms', { name: 'Bahasa Melayu', english: 'Malay', chip: 'Melayu' }],
  ['tl', { name: 'Filipino', english: 'Filipino' }],
  ['fil', { name: 'Filipino', english: 'Filipino' }],
  ['ar', { name: 'العربية', english: 'Arabic' }],
])

/** Two ways of writing Chinese, and a second code for Filipino. */
const NEVER_SPOKEN = ['zh-Hans', 'zh-Hant', 'fil']

/** The codes of the languages that can be spoken in a meeting. */
export const LANGS: readonly string[] = [...LANGUAGES.keys()].filter((code) => !NEVER_SPOKEN.includes(code))

/** The codes of the languages in which the notes of a meeting can be mailed. Chinese is one, however it is spoken. */
export const MAIL_LANGS: readonly string[] = LANGS.filter((code) => code !== 'yue')

/** The languages that can be spoken in a meeting, with their names, for a select. */
export function spokenLanguages(language: InterfaceLanguage): { value: string; label: string }[] {
  return LANGS.map((code) => ({ value: code, label: languageName(code, language) }))
}

/** How many languages a meeting can have: the main one and two more. */
export const MAX_LANGUAGES = 3

export const SUMMARY_LANGS: readonly { code: string; label: string }[] =
  'en zh-Hans zh-Hant ja ko es fr de vi th id ms tl ar'
    .split(' ')
    .map((code) => ({ code, label: ownName(code) }))

/** What a recording has as its language when people speak both. */
const MIXED = { en: 'Mixed (Chinese + English)', zh: '中英混合' }

/** The name for a list of spoken languages. An unknown code is returned as it is. */
export function languageName(code: string, language: InterfaceLanguage = 'en'): string {
  if (code === 'mixed') return textIn(language, MIXED)
  const { name, listed = name } = LANGUAGES.get(baseLanguage(code)) ?? { name: code }
  if (language === 'en') return listed
  return baseLanguage(code) === 'zh' ? '普通话' : name
}

export function chipName(code: string): string {
  const { name, chip = name } = LANGUAGES.get(baseLanguage(code)) ?? { name: code }
  return chip
}

/** "日本語" */
export function ownName(code: string): string {
  return known(code)?.name ?? code
}

/** "Japanese", for a language model. */
export function englishName(code: string): string {
  return known(code)?.english ?? code
}

/** "Japanese (日本語)" */
export function bothNames(code: string): string {
  return `${englishName(code)} (${ownName(code)})`
}

function known(code: string): Language | undefined {
  return LANGUAGES.get(code) ?? LANGUAGES.get(baseLanguage(code))
}

/** "zh" for "zh-TW" and for "ZH_hans". */
export function baseLanguage(code: string): string {
  return code.trim().toLowerCase().split(/[-_]/)[0]!
}

/** Whether a meeting in this language is transcribed as one stream, in which the microphone hears everybody. */
export function isMonoTranscript(language = ''): boolean {
  return ['zh', 'yue', 'en'].includes(baseLanguage(language))
}

/** The further languages that can be spoken beside the main one. */
export function cleanExtras(codes: string[], main: string): string[] {
  const extras = codes.map(baseLanguage).filter((code) => code !== main && LANGS.includes(code))
  return [...new Set(extras)].slice(0, MAX_LANGUAGES - 1)
}

/** The choice to have the summary in the first two spoken languages; null if there is only one or both are written alike. */
export function summaryPair(main: string, extras: string[]): { stored: string; label: string } | null {
  if (extras.length === 0) return null
  const pair = [main, extras[0]!].map(writtenLanguage)
  if (baseLanguage(pair[0]!) === baseLanguage(pair[1]!)) return null
  return { stored: pair.join('+'), label: pair.map(ownName).join(' + ') }
}

/** The language in which to write for people who speak this one. Mandarin and Cantonese are written in different characters. */
export function writtenLanguage(code: string): string {
  const base = baseLanguage(code)
  if (base === 'zh') return 'zh-Hans'
  return base === 'yue' ? 'zh-Hant' : base
}
