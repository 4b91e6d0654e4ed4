// The languages that can be spoken in a dictation, and those into which it can be translated, in the order of the lists.

import type { Texts } from '../../src/shared/interface-language.ts'
import { bothNames, englishName, languageName, ownName } from '../../src/shared/languages.ts'

interface Choice {
  value: string
  label: Texts
  /** The name for narrow places, such as the card on Home. */
  short: Texts
}

/** Returns a language under its English name and, for the Chinese interface, under its own name. */
const named = (value: string, en = languageName(value)): Choice => ({
  value,
  label: { en, zh: ownName(value) },
  short: { en: ownName(value), zh: ownName(value) },
})

export const DICTATION_LANGS: readonly Choice[] = [
  {
    value: 'mixed',
    label: { en: languageName('mixed'), zh: languageName('mixed', 'zh') },
    short: { en: '中 + English', zh: '中英混合' },
  },
  { ...named('zh'), label: { en: languageName('zh'), zh: '普通话' } },
  ...['yue', 'en', 'ja'].map((code) => named(code)),
  named('ko', bothNames('ko')),
  ...'es fr de pt it ru hi vi th id ms tl'.split(' ').map((code) => named(code)),
]

export const TRANSLATE_TARGETS: readonly Choice[] = [
  {
    value: 'auto',
    label: { en: 'Auto (Chinese ⇄ English)', zh: '自动（中文 ⇄ 英文）' },
    short: { en: 'Auto 中 ⇄ EN', zh: '中英互译' },
  },
  named('en'),
  { ...named('zh'), label: { en: englishName('zh-Hans'), zh: ownName('zh-Hans') } },
  named('ja'),
  named('ko', bothNames('ko')),
  ...['fr', 'de', 'es', 'pt', 'ru'].map((code) => named(code)),
]
