import { expect, test } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { writeData } from '../../../testing/stored-meeting.ts'
import { countMessage, familiarity } from './familiarity.ts'
import { personaText } from './persona.ts'

useFreshHome()

const DAY = 24 * 60 * 60 * 1000

test('the instructions contain the tone, name and notes of the user, and the casual tone for an unknown one', () => {
  const plain = { personaTone: 'formal', addressAs: ' ', personaNotes: '' }
  const text = personaText(plain, 'Familiarity: new')
  expect(text).toContain('User: morning → "Morning. 10am call — I\'ll nudge you ten minutes before."')
  expect(text).not.toMatch(/Address the user|persona notes|\n\n/)
  expect(text.endsWith('\nFamiliarity: new')).toBe(true)

  const own = personaText({ personaTone: 'sassy', addressAs: ' Captain ', personaNotes: 'Likes puns' }, 'x')
  expect(own).toContain("don't get used to it")
  expect(own).toContain('Address the user as “Captain” (naturally')
  expect(own).toContain('(honor them within the honesty rules):\nLikes puns\n')
})

test.each([
  [3, 200, 'STILL NEW'],
  [300, 29, 'STILL NEW'],
  [7, 30, 'WARM'],
  [60, 30, 'OLD PARTNERS'],
])('after %i days and %i messages the familiarity is %s', (days, totalMessages, name) => {
  writeData('bot/persona-state.json', { firstChatAt: Date.now() - days * DAY, totalMessages })
  expect(familiarity()).toContain(name)
})

test('messages from before there was a count are included in it', () => {
  writeData('bot/persona-state.json', { firstChatAt: Date.now() - 8 * DAY, totalMessages: 3 })
  countMessage(29)
  expect(familiarity()).toContain('STILL NEW')
  countMessage(5)
  expect(familiarity()).toContain('WARM')
})
