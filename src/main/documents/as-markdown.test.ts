/*
 * Checks that text which isn't Markdown looks the same once it is on a page, and that real
 * Markdown is left alone. The first test makes a round trip: `asMarkdown` writes the page,
 * `readMarkdown` parses it, and `shown` joins what a reader would see. The second mostly compares
 * the written Markdown itself, because a needless backslash could vanish in such a round trip.
 */
import { expect, test } from 'vitest'
import { type Content, readMarkdown } from '../../../renderer/markdown/read-markdown.ts'
import { asMarkdown } from './as-markdown.ts'

const shown = (content: Content): string =>
  typeof content === 'string' ? content : (content.attributes.code ?? content.children.map(shown).join(''))
const linksIn = (content: Content): string[] =>
  typeof content === 'string' ? [] : [content.attributes.href ?? [], ...content.children.map(linksIn)].flat(9)

const PLAIN = [
  '5*3*2 = 30',
  '__init__ calls _run_ and snake_case',
  '1) Call Ann',
  '- 5 degrees, [1] and <b> &amp; `x`',
  '+ seats | 40 | ~~12~~',
  '2**3 + 4**2, f(**a, **b) and a[0](x) of [[1, 2], [3, 4]]',
  'See https://a.example/_x_/b_c?d=*1, or C:\\_new.',
]

test.each(PLAIN)('the plain text %j is shown as it is', (text) => {
  // Pasted text also has to get past the `MARKDOWN` pattern: a match, say in `2**3 + 4**2`, would
  // return it unescaped.
  for (const [sourceLabel, via] of [
    ['a.txt', 'file'],
    ['a.csv', 'file'],
    ['a.pdf', 'file'],
    ['a.py', 'file'],
    ['manual input', 'pasted'],
  ] as const) {
    const page = asMarkdown({ text, sourceLabel }, via)
    expect(readMarkdown(page).map(shown).join('').trimEnd()).toBe(text)
  }
})

test('Markdown keeps its marks, and so does the note below a text from the clipboard', () => {
  const text = '# Plan\n\n**Forty** seats'
  expect(asMarkdown({ text, sourceLabel: 'a.md' }, 'file')).toBe(text)
  expect(asMarkdown({ text, sourceLabel: 'a.epub', converter: 'markitdown' }, 'file')).toBe(text)
  expect(asMarkdown({ text, sourceLabel: 'manual input' }, 'pasted')).toBe(text)
  // The lone `_` at the end would get a backslash if the text were taken for plain.
  for (const marked of ['这是**重点**_', 'a ***b*** _', '[a](b.md) _', '[[Plan]] _'])
    expect(asMarkdown({ text: marked, sourceLabel: 'manual input' }, 'pasted')).toBe(marked)
  const copied = '2*3*4\n\n---\nSaved from the clipboard on 3 May.'
  expect(asMarkdown({ text: copied, sourceLabel: 'manual input' }, 'clipboard')).toBe(
    copied.replace(/\*/g, '\\*'),
  )
  const sheet = asMarkdown({ text: '## Sheet 1\n*5', sourceLabel: 'a.xlsx' }, 'file')
  expect(sheet).toBe('## Sheet 1\n\\*5')
  // The comma and the `).` that follow the addresses must stay outside the links.
  const address = asMarkdown(
    { text: 'See https://a.example/_x_/b, or (https://b.example/c).', sourceLabel: 'a.txt' },
    'file',
  )
  expect(readMarkdown(address).flatMap(linksIn)).toEqual(['https://a.example/_x_/b', 'https://b.example/c'])
  // Also where a page of the user's own has it.
  expect(readMarkdown('5*3*2 and *so*').map(shown).join('')).toBe('5*3*2 and so')
})
