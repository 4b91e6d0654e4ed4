import { expect, test } from 'vitest'
import { splitReply } from './split-reply.ts'

const block = (beginning: string, length = 249) => beginning.padEnd(length, 'x')

test.each([
  ['a text of 699 characters', [block('a', 300), block('b', 300), block('c', 95)], 3],
  ['two blocks', [block('a', 400), block('b', 400)], 2],
  ['four equal blocks', [block('a'), block('b'), block('c'), block('d')], 2],
  ['a table with its introduction', [block('a'), block('b'), block('|c'), block('d')], 1],
  ['code with a blank line in it', [block('a'), block('```\nb'), block('c\n```'), block('d')], 1],
  ['a heading with its text', [block('a', 300), block('b', 100), '## C', block('d', 300)], 2],
  ['a heading in bold with its text', [block('a', 300), block('b', 100), '**C**', block('d', 300)], 2],
  ['a list with its paragraphs', [block('a'), block('- b'), block('    c'), block('d')], 1],
])(
  'a long reply is split near its middle, but not inside a table, code or a list, nor after a heading: %s',
  (_, blocks, first) => {
    const parts = [blocks.slice(0, first), blocks.slice(first)].filter((part) => part.length > 0)
    expect(splitReply(blocks.join('\n\n'))).toEqual(parts.map((part) => part.join('\n\n')))
  },
)
