import { expect, test } from 'vitest'
import { isPlainReminder } from './plain-reminder.ts'

test.each([
  ['Remind me: pay the rent', true],
  [' remind Lena to search for the digest', true],
  ['Tell me to stand up', true],
  ['每天早上9点提醒我喝水', true],
  ['Please remind me of the dentist', true],
  ['Reminders of the last week, sorted', false],
  ['Give me a digest and remind me of what is open', false],
  ['用 call_skill 看看邮件，提醒我要回复的', false],
  [`Remember the garden, and remind me ${'again '.repeat(30)}`, false],
  ['Summarize my day', false],
])('%s', (instruction, isPlain) => {
  expect(isPlainReminder(instruction)).toBe(isPlain)
})
