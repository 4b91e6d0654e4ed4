import { expect, test } from 'vitest'
import { chipName, cleanExtras, englishName, languageName, summaryPair } from './languages.ts'

test('names a language by its code, however that is written', () => {
  expect(['zh-TW', 'EN_us', 'sv'].map(languageName)).toEqual(['Mandarin (中文)', 'English', 'sv'])
  expect(['yue-HK', 'ms', 'ko', 'sv'].map(chipName)).toEqual(['粵語', 'Melayu', '한국어', 'sv'])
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

test('keeps two further languages that are neither the main one nor unknown', () => {
  expect(cleanExtras(['en', 'zh-TW', 'xx', 'zh', 'ja', 'ko'], 'en')).toEqual(['zh', 'ja'])
})

test.each([
  ['en', [], null],
  ['zh', ['yue'], null],
  ['en', ['zh', 'ja'], { stored: 'en+zh-Hans', label: 'English + 简体中文' }],
  ['yue', ['en'], { stored: 'zh-Hant+en', label: '繁體中文 + English' }],
  ['en', ['pt'], { stored: 'en+pt', label: 'English + Português' }],
])('offers minutes in both languages of %s with %j', (main, extras, pair) => {
  expect(summaryPair(main, extras)).toEqual(pair)
})
