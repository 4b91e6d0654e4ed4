/*
 * Checks which language the prompt asks for and when it lists the spoken ones.
 */
import { expect, test } from 'vitest'
import { languageDecision, spokenLanguagesLine } from './summary-language.ts'

const SPOKEN = 'We start the pilot with ten doors in May. '.repeat(9)
const promptFor = (chosen: unknown) => languageDecision(SPOKEN, chosen)

test('the summary is written in the one or two languages that the user chose, or else in the one that was spoken', () => {
  // None of these is a usable choice: the same code twice or three codes count as no choice, so
  // the English transcript decides.
  for (const stored of ['', undefined, 7, 'en+en', 'a+b+c']) {
    expect(promptFor(stored)).toContain('write the summary in ENGLISH')
  }
  expect(promptFor('zh-Hans')).toContain('write everything in Simplified Chinese')
  expect(promptFor('ja+en')).toContain('BILINGUAL, Japanese first and English under it')
})

test('the prompt names the spoken languages only when there are several', () => {
  expect(spokenLanguagesLine('ja', ['en', ' ', 'zh-Hans', 'ja', 3])).toContain(
    ': Japanese, English, Chinese —',
  )
  // Region variants count as one language: ja-JP becomes ja, which is already there.
  for (const also of [undefined, [], ['ja-JP']]) expect(spokenLanguagesLine('ja', also)).toBe('')
  expect(spokenLanguagesLine(null, ['en'])).toBe('')
})
