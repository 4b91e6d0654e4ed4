import { expect, test } from 'vitest'
import { chunkContent } from './chunks.ts'

const spans = (content: string) =>
  chunkContent(content).map(({ offset, text }) => [offset, offset + text.length])

test('pieces begin at headings and know the one above them', () => {
  const page = '---\ntags: [a]\n---\nIntro\n# Plan  \r\nBody\n#tag\n####### seven\n## Empty\n \n## Last'
  const chunks = chunkContent(page)
  expect(chunks).toEqual([
    { text: 'Intro\n', offset: 18 },
    { text: 'Body\n#tag\n####### seven\n', offset: 34, heading: 'Plan' },
  ])
  for (const { text, offset } of chunks) expect(page.slice(offset, offset + text.length)).toBe(text)
  expect(chunkContent('---\ntitle: a\n---\n')).toEqual([])
})

test('long sections are cut into pieces that overlap', () => {
  expect(spans('x'.repeat(500))).toEqual([[0, 500]])
  expect(spans('x'.repeat(920))).toEqual([
    [0, 500],
    [420, 920],
  ])
  expect(spans('x'.repeat(921)).at(-1)).toEqual([840, 921])
  // Blank stretches are left out, and what follows them keeps its place.
  expect(spans(`x${' '.repeat(1000)}y`)).toEqual([
    [0, 500],
    [840, 1002],
  ])
})
