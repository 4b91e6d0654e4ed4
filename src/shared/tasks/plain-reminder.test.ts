import { expect, test } from 'vitest'
import { isPlainReminder, reminderOf, reminderText, taskName } from './plain-reminder.ts'

// A plain reminder says its words as they are. Everything else is work for the assistant.
test.each([
  ['Remind me: search for the digest', true],
  ['Look through my mail and remind me which need a reply', false],
  ['看看邮件，提醒我哪些要回复', false],
  ["Remind the user of the birthday, look up next year's and schedule it", false],
  ['Plan a stretch of the coast path', false],
])('whether "%s" is a plain reminder: %s', (instruction, isPlain) => {
  expect(isPlainReminder(instruction)).toBe(isPlain)
})

test.each([
  ['Call Lena about the gate', 'Call Lena', 'Call Lena', 'Call Lena about the gate'],
  ["Look at Ann's Greenfield slides", 'Ann slides', 'Ann slides', null],
  ['Take bus 9', 'Bus 7', 'Bus 7', 'Bus 7 — Take bus 9'],
  ['Ring Ann on 555 1234', 'Call Ann', 'Call Ann', 'Call Ann — Ring Ann on 555 1234'],
  ['带上试点的合同', '带合同提醒', '带合同提醒', null],
  ['给王芳打电话', '给王伟打电话', '给王伟打电话', '给王伟打电话 — 给王芳打电话'],
  [`Water ${'all '.repeat(30)}plants`, `Water ${'all '.repeat(30)}plants`.slice(0, 80), null, null],
])(
  'a list shows the name of the reminder "%s", and the reminder itself all of its words',
  (note, title, name, told) => {
    const task = { title, instruction: reminderOf(note) }
    expect([taskName(task), reminderText(task)]).toEqual([name ?? note, told ?? note])
  },
)
