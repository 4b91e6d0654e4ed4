/*
 * Checks that a description is dropped where the body already says the same, both when texts are
 * joined and when a new description is made.
 */
import { expect, test } from 'vitest'
import { describe, textToJoin } from './earlier-texts.ts'

test.each([
  ['Petra prefers one page', 'Petra likes one page after all, not slides.', false],
  ['Petra prefers one page by 9:00', 'Petra likes one page after all, not slides.', true],
  ['Likes window seats, allergic to nuts', 'The user likes window seats.', true],
  ['Allergic to nuts', 'The locker has number 12.', true],
])('the description "%s" of "%s" is only kept if it says more: %s', (description, body, saysMore) => {
  // The date only sets the day of the joined text, which isn't compared here.
  const memory = { name: 'petra', type: 'fact', updatedAt: 0, description, body } as const
  expect(textToJoin(memory).text).toBe(saysMore ? `${description}\n${body}` : body)
})

test('a description says nothing twice, although the text goes on', () => {
  const description = 'Petra likes one page after all, not slides'
  const body = `${description}\nPetra's mobile is 0171 234.`
  // The body begins with the description, so ownDescription gives an empty text and the sentence
  // comes from the body alone, its line break turned into a dot.
  expect(describe(body, { description, body })).toBe(`${description} · Petra's mobile is 0171 234.`)
})
