import { expect, test } from 'vitest'
import { parseSummaryLanguage, spokenLanguagesLine, summaryLanguagePrompt } from './summary-language.ts'

const promptFor = (stored: unknown) => summaryLanguagePrompt(parseSummaryLanguage(stored))

test('the summary is written in the one or two languages that the user chose', () => {
  for (const stored of ['', undefined, 7, 'en+en', 'a+b+c']) expect(promptFor(stored)).toBeNull()
  expect(promptFor('zh-Hans')).toContain('write everything in Simplified Chinese')
  expect(promptFor('ja+en')).toContain('BILINGUAL, Japanese first and English under it')
})

test('the prompt names the spoken languages only when there are several', () => {
  expect(spokenLanguagesLine('ja', ['en', ' ', 'zh-Hans', 'ja', 3])).toContain(
    ': Japanese, English, Chinese —',
  )
  for (const also of [undefined, [], ['ja-JP']]) expect(spokenLanguagesLine('ja', also)).toBe('')
  expect(spokenLanguagesLine(null, ['en'])).toBe('')
})
