/*
 * Covers which instructions only have to be said aloud, and which words of a reminder appear in
 * lists and are told to the user.
 */
import { expect, test } from 'vitest'
import { isPlainReminder, reminderOf, reminderText, taskName } from './plain-reminder.ts'

// An opening "remind" decides at once, so "search" and "digest" don't matter in the second row.
// Elsewhere such words rule it out, as does a text of 160 characters or more.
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

// A null stands for the whole note: its title is just the first 80 characters, so lists show all
// of it. "Call Lena" is shorter than such a cut and stays the name.
test.each([
  ['Call Lena about the gate', 'Call Lena', 'Call Lena', 'Call Lena about the gate'],
  [`Water ${'all '.repeat(30)}plants`, `Water ${'all '.repeat(30)}plants`.slice(0, 80), null, null],
])('lists show the name that the user gave "%s", who is told all of it', (note, title, name, told) => {
  const task = { title, instruction: reminderOf(note) }
  expect([taskName(task), reminderText(task)]).toEqual([name ?? note, told ?? note])
})
