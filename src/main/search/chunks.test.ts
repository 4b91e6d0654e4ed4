import { expect, test } from 'vitest'
import { chunkContent } from './chunks.ts'

const spans = (content: string) =>
  chunkContent(content).map(({ offset, text }) => [offset, offset + text.length])

test('a page is cut at its headings, and each chunk knows the heading above it', () => {
  const page = '---\ntags: [a]\n---\nIntro\n# Plan  \r\nBody\n#tag\n####### seven\n## Empty\n \n## Last'
  const chunks = chunkContent(page)
  expect(chunks).toEqual([
    { text: 'Intro\n', offset: 18 },
    { text: 'Body\n#tag\n####### seven\n', offset: 34, heading: 'Plan' },
  ])
  for (const { text, offset } of chunks) expect(page.slice(offset, offset + text.length)).toBe(text)
  expect(chunkContent('---\ntitle: a\n---\n')).toEqual([])
})

test('a long section is cut into chunks that overlap', () => {
  expect(spans('x'.repeat(500))).toEqual([[0, 500]])
  expect(spans('x'.repeat(920))).toEqual([
    [0, 500],
    [420, 920],
  ])
  expect(spans('x'.repeat(921)).at(-1)).toEqual([840, 921])
  // A chunk with nothing but spaces is left out.
  expect(spans(`x${' '.repeat(1000)}y`)).toEqual([
    [0, 500],
    [840, 1002],
  ])
})
