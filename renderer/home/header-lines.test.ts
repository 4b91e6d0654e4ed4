/*
 * Pins the wording of the header lines in both languages, mostly at the values where the text
 * changes: the hours at which the greeting switches, counts of zero and one, and the rounding of
 * hours.
 */
import { expect, test } from 'vitest'
import { captureLine, greeting, usageLine } from './header-lines.ts'

// Each pair of neighbouring hours, such as 4 and 5, lies on both sides of a switch.
test.each([
  [4, 'Good evening', '晚上好'],
  [5, 'Good morning', '早上好'],
  [11, 'Good morning', '早上好'],
  [12, 'Good afternoon', '下午好'],
  [17, 'Good afternoon', '下午好'],
  [18, 'Good evening', '晚上好'],
])('the greeting at %i o’clock is "%s" or "%s"', (hour, en, zh) => {
  // An empty name must leave no comma behind.
  expect(greeting(hour, '', 'en')).toBe(en)
  expect(greeting(hour, 'Ada', 'en')).toBe(`${en}, Ada`)
  expect(greeting(hour, 'Ada', 'zh')).toBe(`${zh}，Ada`)
})

test('a line counts what was added to Knowledge in the last seven days, and is left out when nothing was', () => {
  const stats = { meetings: 1, dictations: 0, journalEntries: 2 }
  expect(captureLine(stats, 'en')).toBe('This week your Knowledge grew by 1 meeting · 2 journal entries.')
  expect(captureLine(stats, 'zh')).toBe('本周你的知识库新增了 1 场会议 · 2 条日志。')
  expect(captureLine({ meetings: 0, dictations: 0, journalEntries: 0 }, 'en')).toBeNull()
})

// Below ten, one decimal is kept; from ten on, whole hours are written. 9.96 rounds up to ten and
// must read "10", not "10.0".
test.each([
  [0.04, '0'],
  [0.05, '0.1'],
  [3, '3'],
  [9.94, '9.9'],
  [9.96, '10'],
  [12.4, '12'],
])('%d hours are written %s', (hours, written) => {
  const usage = { providers: { deepgram: { used: hours * 3600 }, 'ombrel-note': { used: 3 } } }
  expect(usageLine(usage, 'en')).toBe(`This month: ${written} transcription hours · 3 meetings`)
})

test('the line about the usage knows singular and plural', () => {
  // 3620 seconds are about 1.006 hours. They are shown as 1, so the noun must be singular.
  const usage = { providers: { deepgram: { used: 3620 }, 'ombrel-note': { used: 1 } } }
  expect(usageLine(usage, 'en')).toBe('This month: 1 transcription hour · 1 meeting')
  expect(usageLine({}, 'en')).toBe('This month: 0 transcription hours · 0 meetings')
})
