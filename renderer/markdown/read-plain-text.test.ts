/*
 * Checks that `readPlainText` loses no character of a text and puts links around the right words.
 * Both tests join the words of the result and compare them with the input, so a mark taken for
 * Markdown would show up as a difference.
 */
import { expect, test } from 'vitest'
import { autoLinkEntities } from './links/add-links.ts'
import type { Content } from './read-markdown.ts'
import { readPlainText } from './read-plain-text.ts'

const wordsOf = (content: Content): string =>
  typeof content === 'string' ? content : content.children.map(wordsOf).join('')
/**
 * Looks only at the top level, so a link inside another part would not be listed.
 */
const linksIn = (contents: Content[]) =>
  contents.flatMap((content) => (typeof content === 'string' ? [] : [content.attributes.href]))

test.each([
  '5. Rent\n  7. Notice\n\n\n2024. Sold ',
  '[Ann]: Hi\n<!-- -->\n&amp; \\* `x` **a** [a](b) ![c](d)',
  '\t# a\n---\n> b\n| c |\n[@12:03] [[ -f a ]] [[1 2]]',
])('%j keeps all its characters', (text) => {
  expect(readPlainText(text).map(wordsOf).join('')).toBe(text)
})

test('a plain text has links to addresses, people and pages', () => {
  const ann = { wiki: 'work', relPath: 'people/ann.md', name: 'ann', aliases: [], kind: 'person' as const }
  const text =
    '(See https://a.example/_x_/b.) 见 www.a.example。 Ask Ann or ann@a.example about [[The (old) plan]].'
  // `autoLinkEntities` writes Markdown links into the text first, so equality with `text` also
  // proves that those marks are gone again.
  const contents = readPlainText(autoLinkEntities(text, [ann]))
  expect(contents.map(wordsOf).join('')).toBe(text)
  expect(linksIn(contents)).toEqual([
    'https://a.example/_x_/b',
    'http://www.a.example',
    '#entity=work%2Fpeople%2Fann.md',
    'mailto:ann@a.example',
    '#wikisearch=The%20%28old%29%20plan',
  ])
})
