// The spoken languages and translation targets of dictation, in the order in which they are offered.

interface Choice {
  value: string
  label: string
  /** For places as narrow as a card. */
  short?: string
  /** For those who read Chinese, where it is neither of the two. */
  zh?: string
}

export const DICTATION_LANGS: readonly Choice[] = [
  { value: 'mixed', label: 'Mixed (Chinese + English)', short: '中 + English', zh: '中英混合' },
  { value: 'zh', label: 'Mandarin (中文)', short: '中文', zh: '普通话' },
  { value: 'yue', label: 'Cantonese (粤语)', short: '粤语' },
  { value: 'en', label: 'English' },
  { value: 'ja', label: 'Japanese (日本語)', short: '日本語' },
  { value: 'ko', label: 'Korean (한국어)', short: '한국어' },
  { value: 'es', label: 'Español' },
  { value: 'fr', label: 'Français' },
  { value: 'de', label: 'Deutsch' },
  { value: 'pt', label: 'Português' },
  { value: 'it', label: 'Italiano' },
  { value: 'ru', label: 'Русский' },
  { value: 'hi', label: 'हिन्दी' },
  { value: 'vi', label: 'Tiếng Việt' },
  { value: 'th', label: 'ภาษาไทย' },
  { value: 'id', label: 'Bahasa Indonesia' },
  { value: 'ms', label: 'Bahasa Melayu' },
  { value: 'tl', label: 'Filipino' },
]

export const TRANSLATE_TARGETS: readonly Choice[] = [
  { value: 'auto', label: 'Auto (Chinese ⇄ English)', short: 'Auto 中 ⇄ EN', zh: '自动（中文 ⇄ 英文）' },
  { value: 'en', label: 'English' },
  { value: 'zh', label: 'Simplified Chinese', short: '中文', zh: '简体中文' },
  { value: 'ja', label: 'Japanese (日本語)', short: '日本語' },
  { value: 'ko', label: 'Korean (한국어)', short: '한국어' },
  { value: 'fr', label: 'Français' },
  { value: 'de', label: 'Deutsch' },
  { value: 'es', label: 'Español' },
  { value: 'pt', label: 'Português' },
  { value: 'ru', label: 'Русский' },
]
