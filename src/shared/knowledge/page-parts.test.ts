/*
 * Checks how partsOfPage cuts a page after its "Full text" heading and labels the rest by its
 * front matter and, for some origins, its content. Parts that are all Markdown come back as one
 * piece.
 */
import { expect, test } from 'vitest'
import { partsOfPage } from './page-parts.ts'

const ABOUT = '## Summary\n\n*Forty*\n\n---\n\n## Full text\n\n[a](assets/a.pdf)\n\n'
const LEASE = '5. Rent\n7. Notice\n\n[Ann]: Hi\n'

test.each([
  'source: a.txt\nvia: file',
  'source: a.pdf\nvia: file\nconverter: markitdown',
  'source: a.docx',
  'source: manual input\nvia: pasted',
  'source: manual input',
])('the text of a document stays plain: %j', (front) => {
  expect(partsOfPage(front, ABOUT + LEASE)).toEqual([
    { text: ABOUT, written: 'markdown' },
    { text: LEASE, written: 'plain' },
  ])
})

// A converted docx counts as Markdown unread, but a converted PDF needs marks of its own, here the
// row of dashes in the table.
test.each([
  ['source: a.md\nvia: file', LEASE],
  ['source: a.docx\nvia: file\nconverter: markitdown', LEASE],
  ['source: a.pdf\nvia: file\nconverter: markitdown', '| a | b |\n| --- | --- |\n| 1 | 2 |\n'],
  ['via: pasted', '**Rent**'],
  ['via: chat', LEASE],
  // Ann's address ends like a program.
  ['source: Shared by ann@a.rs\nvia: shared', LEASE],
])('the text of %j is Markdown: %j', (front, text) => {
  expect(partsOfPage(front, ABOUT + text)).toEqual([{ text: ABOUT + text, written: 'markdown' }])
})

test.each(['a.py', 'a.xml'])(
  'the text of %s is code, unless an earlier version has stored it as a code block',
  (source) => {
    expect(partsOfPage(`source: ${source}`, `${ABOUT}# Seats\n`)[1]).toEqual({
      text: '# Seats\n',
      written: 'code',
    })
    expect(partsOfPage(`source: ${source}`, `${ABOUT}\`\`\`\n# Seats`)).toHaveLength(1)
  },
)

test('what Ombrel writes into a plain text is Markdown', () => {
  const origin = '\n\n---\nSaved from the clipboard on 2027-01-02 10:00.\n'
  // The first "---" stays inside the plain text, because only a rule followed by the origin line
  // at the very end is split off.
  const [, ...copied] = partsOfPage('via: clipboard', `${ABOUT}a\n\n---\nb${origin}`)
  expect(copied).toEqual([
    { text: 'a\n\n---\nb', written: 'plain' },
    { text: origin, written: 'markdown' },
  ])
  // The split gives an empty piece before "## Seats". It is dropped only after the kinds are
  // assigned by position, so names stay Markdown and cells plain.
  const [, ...sheets] = partsOfPage('source: a.xlsx', `${ABOUT}## Seats\n1.\t*a*\n\n## Fees\n5`)
  expect(sheets.map(({ written }) => written)).toEqual(['markdown', 'plain', 'markdown', 'plain'])
})
