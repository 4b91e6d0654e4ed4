/*
 * Checks the three steps of a mention as pure functions on text: finding the letters after an "@",
 * matching them to agents, and writing the mention. In the texts, "|" stands for the caret.
 */
import { expect, test } from 'vitest'
import { isNamedBy, mentionAt, withMention } from './agent-mention.ts'

test.each([
  ['@|', ''],
  ['(@Cl|', 'cl'],
  ['问 @co|', 'co'],
  ['请@co|', 'co'],
  ['mail@cl|', null],
  ['@claude |', null],
  ['a@b@c|', null],
])('in “%s”, the user mentions %o', (text, letters) => {
  expect(mentionAt(text.replace('|', ''), text.indexOf('|'))).toBe(letters)
})

test('an agent is found by each of its names', () => {
  const found = (letters: string) =>
    (['claude', 'codex', 'gemini', 'cursor'] as const).filter((id) => isNamedBy(id, letters))
  expect(found('')).toHaveLength(4)
  expect(found('c')).toEqual(['claude', 'codex', 'cursor'])
  // "claudec" is longer than the id, so it has to match through the name or the command.
  expect([found('anti'), found('agy'), found('claudec')]).toEqual([['gemini'], ['gemini'], ['claude']])
})

// A space is added before the mention only if no begun "@" was replaced and the text before the
// caret ends in a visible character.
test.each([
  ['|', '@claude |'],
  ['hello|', 'hello @claude |'],
  ['ask @cl| rest', 'ask @claude |rest'],
  ['(@|) please', '(@claude |) please'],
  ['first\n|second', 'first\n@claude |second'],
])('in “%s”, a mention is put in its place', (before, after) => {
  const { text, caret } = withMention(before.replace('|', ''), before.indexOf('|'), 'claude')
  expect(`${text.slice(0, caret)}|${text.slice(caret)}`).toBe(after)
})
