import { expect, test } from 'vitest'
import { isUnwelcome } from './unwelcome-words.ts'

test.each([
  ['Stop reminding me about the quote', true],
  ['Don’t bring that up again', true],
  ['dont nag', true],
  ['That is too many.', true],
  ['别再提醒我了', true],
  ['不用管', true],
  ['太吵了', true],
  ['Remind me about the quote', false],
  ['Thanks, done', false],
  ['特别提醒我带护照', false],
  ['分别发给小明和小红', false],
])('"%s" asks the assistant to stop bringing things up: %s', (words, expected) =>
  expect(isUnwelcome(words)).toBe(expected),
)
