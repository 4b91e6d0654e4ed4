import { expect, test } from 'vitest'
import { shownMemory } from './shown-memory.ts'

test.each([
  [
    'Email addresses the user gave in chat — use them when the user says "invite him"',
    'Email addresses you gave in the chat',
    '你在聊天里给过的邮箱地址',
  ],
  ['Reminders usually sit at 09:00', 'Reminders usually sit at 09:00', '提醒通常设在 09:00'],
  ['Ann costs $& an hour', 'Ann costs $& an hour', 'Ann costs $& an hour'],
])('the user reads of "%s" what is meant for them', (description, english, chinese) => {
  expect([shownMemory(description, 'en'), shownMemory(description, 'zh')]).toEqual([english, chinese])
})
