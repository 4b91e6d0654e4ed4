/*
 * Checks that plain text survives the round trip: `textAsMarkdown` escapes it, `readMarkdown`
 * parses the result, and `shown` flattens the parsed tree back into text to compare with the
 * input.
 */
import { expect, test } from 'vitest'
import { type Content, readMarkdown } from '../../../renderer/markdown/read-markdown.ts'
import { PLAIN_TEXTS } from '../../testing/pasted-texts.ts'
import { textAsMarkdown } from './text-as-markdown.ts'

const BLOCKS = ['br', 'p']
const shown = (content: Content): string => {
  if (typeof content === 'string') return content
  return content.children.map(shown).join('') + (BLOCKS.includes(content.tag) ? '\n' : '')
}
/**
 * Blank lines vanish because `flatMap` drops the empty array, and runs of spaces count as one, so
 * just words and line breaks are compared.
 */
const linesOf = (text: string) => text.split('\n').flatMap((line) => line.trim().split(/\s+/).join(' ') || [])

test.each(PLAIN_TEXTS)('%j has the same lines in a shared copy', (text) => {
  expect(linesOf(readMarkdown(textAsMarkdown(text)).map(shown).join(''))).toEqual(linesOf(text))
})

test('the addresses in a text are links in the shared copy', () => {
  const [paragraph] = readMarkdown(textAsMarkdown('(*See* https://a.example/_x_/b*.)'))
  expect((paragraph as Exclude<Content, string>).children[1]).toMatchObject({
    attributes: { href: 'https://a.example/_x_/b' },
  })
})
