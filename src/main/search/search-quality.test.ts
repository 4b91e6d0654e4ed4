import { expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { evalRetrieval } from './search-quality.ts'

useFreshHome()

const GOLDEN = 'eval/retrieval-golden.json'

test('the first run writes a template for the questions, and no later run changes that file', async () => {
  const path = dataPath(GOLDEN)
  expect(await evalRetrieval()).toMatchObject({
    total: 0,
    error: expect.stringContaining(`created at ${path}.`),
  })
  expect(await evalRetrieval()).toMatchObject({ total: 0, error: `No usable cases in ${path}.` })
  writeData(GOLDEN, '{"cases": [,]}')
  expect((await evalRetrieval()).error).toBe(`${path} is not valid JSON.`)
  expect(readData(GOLDEN)).toBe('{"cases": [,]}')
})

test('counts the questions whose page is among the first results', async () => {
  const log = vi.spyOn(console, 'log').mockReturnValue()
  for (let at = 1; at <= 9; at++) {
    writeData(`wiki/work/wiki/${at}.md`, `# Page ${at}\n\n${'budget '.repeat(10 - at)}${'other '.repeat(at)}`)
  }
  writeData('wiki/work/wiki/cat.md', 'Our cat sleeps.')
  const cases = [
    { query: 'budget', expect: ['work/wiki/1.md'] },
    { query: 'budget', expect: ['nowhere', 'PAGE 6'] },
    { query: 'where is the cat', expect: ['dog', ' '] },
    { query: 'REPLACE ME', expect: ['x'] },
    { query: 'no list', expect: 'x' },
  ]
  writeData(GOLDEN, JSON.stringify({ cases }))
  expect(await evalRetrieval()).toEqual({
    total: 3,
    'recall@4': 0.33,
    'recall@8': 0.67,
    misses: [{ query: 'where is the cat', got: ['cat'] }],
  })
  log.mockRestore()
})
