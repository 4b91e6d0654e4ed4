import { expect, test } from 'vitest'
import { buildSnippet } from './snippet.ts'

const text = 'abcdefghi\n'.repeat(30)

test.each([
  [10, 3, 10, 3, '', '…'],
  [100, 3, 41, 3, '…', '…'],
  [290, 50, 41, 10, '…', ''],
])('the text around a match at %i of %i characters', (at, length, matchStart, matchLen, before, after) => {
  const built = buildSnippet(text, at, length)
  expect(built).toMatchObject({ matchStart, matchLen })
  expect(built.snippet).toMatch(new RegExp(`^${before}[a-i ]{50,140}${after}$`))
  expect(built.snippet.slice(matchStart, matchStart + 3)).toBe(text.slice(at, at + 3))
})

test('an emoji at the edge of the text is not cut in two', () => {
  const { snippet } = buildSnippet(`a${'🙂'.repeat(200)}`, 101, 2)
  expect(snippet.isWellFormed()).toBe(true)
})
