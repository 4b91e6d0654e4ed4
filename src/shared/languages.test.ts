/*
 * Checks the lookups of language names and the choices built on them. Codes are cut to their base,
 * so "EN_us" reads as "en".
 */
import { expect, test } from 'vitest'
import type { InterfaceLanguage } from './interface-language.ts'
import { chipName, cleanExtras, englishName, languageName, summaryPair } from './languages.ts'

test('finds the names of a language by its code, however the code is written', () => {
  const listed = (language: InterfaceLanguage) =>
    ['zh-TW', 'EN_us', 'yue', 'mixed', 'sv'].map((code) => languageName(code, language))
  expect(listed('en')).toEqual([
    'Mandarin (中文)',
    'English',
    'Cantonese (粤语)',
    'Mixed (Chinese + English)',
    'sv',
  ])
  expect(listed('zh')).toEqual(['普通话', 'English', '粤语', '中英混合', 'sv'])
  expect(['yue-HK', 'ms', 'ko', 'sv'].map(chipName)).toEqual(['粵語', 'Melayu', '한국어', 'sv'])
  // The full code is tried before its base, so "zh-Hans" keeps its own name while "zh_CN" falls
  // back to "zh".
  expect(['tl', 'fil', 'pt-BR', 'zh_CN', 'zh-Hans', 'Sv-SE', 'constructor'].map(englishName)).toEqual([
    'Filipino',
    'Filipino',
    'Portuguese',
    'Chinese',
    'Simplified Chinese',
    'Sv-SE',
    'constructor',
  ])
})

test("keeps the first two further languages that are known and aren't the main one", () => {
  // "zh-TW" and "zh" merge before the cut to two, which leaves room for "ja" and drops "ko".
  expect(cleanExtras(['en', 'zh-TW', 'xx', 'zh', 'ja', 'ko'], 'en')).toEqual(['zh', 'ja'])
})

// Mandarin and Cantonese give no pair, since "zh-Hans" and "zh-Hant" share the base "zh".
test.each([
  ['en', [], null],
  ['zh', ['yue'], null],
  ['en', ['zh', 'ja'], { stored: 'en+zh-Hans', label: 'English + 简体中文' }],
  ['yue', ['en'], { stored: 'zh-Hant+en', label: '繁體中文 + English' }],
  ['en', ['pt'], { stored: 'en+pt', label: 'English + Português' }],
])('a summary in two languages is offered for %s with %j', (main, extras, pair) => {
  expect(summaryPair(main, extras)).toEqual(pair)
})
