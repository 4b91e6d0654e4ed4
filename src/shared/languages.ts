// The languages of a meeting: those that can be spoken in it, and those that its minutes can be written in.

interface SpokenLanguage {
  label: string
  /** As the transcriber knows it. */
  language: string
  /** For chips, where the label would be too long. */
  chip?: string
}

export const LANGS: readonly SpokenLanguage[] = [
  { label: 'English', language: 'en' },
  { label: 'Mandarin (中文)', language: 'zh', chip: '中文' },
  { label: 'Cantonese (粤语)', language: 'yue', chip: '粵語' },
  { label: 'Japanese (日本語)', language: 'ja', chip: '日本語' },
  { label: '한국어', language: 'ko' },
  { label: 'Español', language: 'es' },
  { label: 'Français', language: 'fr' },
  { label: 'Deutsch', language: 'de' },
  { label: 'Português', language: 'pt' },
  { label: 'Italiano', language: 'it' },
  { label: 'Русский', language: 'ru' },
  { label: 'Nederlands', language: 'nl' },
  { label: 'हिन्दी', language: 'hi' },
  { label: 'Tiếng Việt', language: 'vi' },
  { label: 'ภาษาไทย', language: 'th' },
  { label: 'Bahasa Indonesia', language: 'id', chip: 'Indonesia' },
  { label: 'Bahasa Melayu', language: 'ms', chip: 'Melayu' },
  { label: 'Filipino', language: 'tl' },
  { label: 'العربية', language: 'ar' },
]

/** One main language and two more. */
export const MAX_LANGUAGES = 3

export const SUMMARY_LANGS: readonly { code: string; label: string }[] = [
  { code: 'en', label: 'English' },
  { code: 'zh-Hans', label: '简体中文' },
  { code: 'zh-Hant', label: '繁體中文' },
  { code: 'ja', label: '日本語' },
  { code: 'ko', label: '한국어' },
  { code: 'es', label: 'Español' },
  { code: 'fr', label: 'Français' },
  { code: 'de', label: 'Deutsch' },
  { code: 'vi', label: 'Tiếng Việt' },
  { code: 'th', label: 'ภาษาไทย' },
  { code: 'id', label: 'Bahasa Indonesia' },
  { code: 'ms', label: 'Bahasa Melayu' },
  { code: 'tl', label: 'Filipino' },
  { code: 'ar', label: 'العربية' },
]

/** A code that nobody knows stands for itself. */
export function languageName(code: string): string {
  return spoken(code)?.label ?? code
}

export function chipName(code: string): string {
  return spoken(code)?.chip ?? languageName(code)
}

function spoken(code: string): SpokenLanguage | undefined {
  return LANGS.find(({ language }) => language === baseLanguage(code))
}

/** "zh" of "zh-TW" and of "ZH_hans". */
export function baseLanguage(code: string): string {
  return code.trim().toLowerCase().split(/[-_]/)[0]!
}

/** Whether a meeting in this language is transcribed as one stream, in which the microphone hears everybody. */
export function isMonoTranscript(language = ''): boolean {
  return ['zh', 'yue', 'en'].includes(baseLanguage(language))
}

/** The further languages that can be spoken beside the main one. */
export function cleanExtras(codes: string[], main: string): string[] {
  const extras = codes.map(baseLanguage).filter((code) => code !== main && spoken(code))
  return [...new Set(extras)].slice(0, MAX_LANGUAGES - 1)
}

/** The choice to have the minutes in the first two of the spoken languages; null when they are written alike. */
export function summaryPair(main: string, extras: string[]): { stored: string; label: string } | null {
  if (extras.length === 0) return null
  const pair = [main, extras[0]!].map(writtenLanguage)
  if (baseLanguage(pair[0]!) === baseLanguage(pair[1]!)) return null
  return { stored: pair.join('+'), label: pair.map(summaryLabel).join(' + ') }
}

function writtenLanguage(code: string): string {
  const base = baseLanguage(code)
  if (base === 'zh') return 'zh-Hans'
  return base === 'yue' ? 'zh-Hant' : base
}

function summaryLabel(code: string): string {
  return SUMMARY_LANGS.find((language) => language.code === code)?.label ?? chipName(code)
}
