/*
 * Checks the word counting of `dominantLanguage` and the prompt line that `languageDecisionLine`
 * makes of its verdict. The sample sentences are repeated because a verdict needs 40 units, and
 * one English sentence has 24, one Chinese sentence 16.5. Shortening a sample can therefore turn
 * its result into null for lack of text.
 */
import { expect, test } from 'vitest'
import { dominantLanguage, languageDecisionLine } from './dominant-language.ts'

const ENGLISH =
  'We agreed that the pilot starts in May and that it is paid for by the office, so the team has to be ready. '
const CHINESE = '我们决定下周先上线测试版本，然后再看用户的反馈，价格的问题留到月底讨论。'
const SPANISH =
  'El piloto empieza en mayo y la oficina lo paga, pero no está claro quién va con los clientes. '
/**
 * Eight repeats have 96 Chinese characters, or 48 units, so null comes from the 144 kana and not
 * from the length.
 */
const JAPANESE = '来週の会議で価格を決定します。それまでに資料を準備してください。'

test.each([
  ['English with a few Chinese names', `${ENGLISH.repeat(4)}王芳 和 李雷`, 'en'],
  ['Chinese with a few English words', `${CHINESE.repeat(5)}Figma dashboard roadmap`, 'zh'],
  ['both in equal parts', ENGLISH.repeat(3) + CHINESE.repeat(4), 'mixed'],
  ['Latin letters that are not English', SPANISH.repeat(4), null],
  ['Japanese', JAPANESE.repeat(8), null],
  ['a few words', 'Thanks, see you tomorrow.', null],
  ['nothing', '', null],
])('the language of a text is found: %s', (_, text, dominant) => {
  expect(dominantLanguage(text).dominant).toBe(dominant)
})

test('names of speakers and times are not counted', () => {
  // Without label and time, two Chinese characters are left, which make one unit.
  const said = 'Speaker One: [09:12] 好的。\n\n'
  expect(dominantLanguage(said.repeat(50))).toEqual({ dominant: 'zh', enShare: 0, units: 50 })
})

test('a model is told the language only when it is clear', () => {
  expect(languageDecisionLine(ENGLISH.repeat(4), 'the document')).toContain(
    '(counted from the document): write in ENGLISH.',
  )
  expect(languageDecisionLine(CHINESE.repeat(5))).toContain('(counted from the material): write in CHINESE.')
  expect(languageDecisionLine(ENGLISH.repeat(3) + CHINESE.repeat(4))).toBe('')
})
