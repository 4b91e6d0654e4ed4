/*
 * Checks that a card is split off at its own headline, not at a copy.
 */
import { expect, test } from 'vitest'
import { splitCard, withoutHeadlines } from './card-headlines.ts'

test('a card is told from an answer that copies its headline, and from a mail on it that does', () => {
  const words = `${withoutHeadlines('✋ Needs your OK\n\n**Add a to-do**')}\n\nShall I read on?\n\n`
  // The second headline follows "> body: " instead of a line break, so it can't start a card.
  const card = '✋ Needs your OK\n\n**Send an email**\n> body: ✋ Needs your OK'
  expect(splitCard(words + card)).toEqual({ words, card })
  expect(words).not.toContain('✋')
  expect(splitCard('Done.')).toEqual({ words: 'Done.', card: '' })
})
