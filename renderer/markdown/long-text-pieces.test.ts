import { expect, test } from 'vitest'
import { piecesOf } from './long-text-pieces.ts'

test('splits a long text only between its paragraphs', () => {
  const paragraph = `${'word '.repeat(4100)}\n\n`
  const code = `\`\`\`\n${paragraph}not a paragraph\n\`\`\`\n\n`
  const list = `- one\n\n${'  more '.repeat(4000)}\n\n- two\n\n* two\n\n1. three\n\n> four\n\n`
  const parts = ['short\n\n', paragraph, '## Next\n\n', paragraph, code, 'After it\n\n', list, 'End']
  const pieces = piecesOf(parts.join(''))
  expect(pieces.join('')).toBe(parts.join(''))
  expect(pieces.map((piece) => piece.slice(0, 8))).toEqual(['short\n\nw', '## Next\n', 'After it', 'End'])
  expect(piecesOf('')).toEqual([''])
  expect(piecesOf(`${paragraph}See[^1].\n\n[^1]: There`)).toHaveLength(1)
})
