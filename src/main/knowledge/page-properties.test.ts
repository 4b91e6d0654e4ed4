import { expect, test } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { loadCorpus } from './corpus.ts'
import { setWikiFrontmatter, setWikiTags } from './page-properties.ts'

useFreshHome()
const PAGE = ['work', 'wiki/a.md'] as const
const write = (text: string) => writeData('wiki/work/wiki/a.md', text)
const read = () => readData('wiki/work/wiki/a.md')

test('tags are cleaned, and replace the old ones however those are written', async () => {
  const many = Array.from({ length: 13 }, (_, at) => `tag ${at}`)
  write('Text')
  const tags = await setWikiTags(...PAGE, ['Sales Q3', '#urgent', 'sales-q3', '', ' – ', ...many])
  expect(tags).toEqual(['sales-q3', 'urgent', '–', ...many.slice(0, 9).map((tag) => tag.replace(' ', '-'))])
  expect(read()).toBe(`---\ntags: [${tags.join(', ')}]\n---\n\nText`)
  expect((await loadCorpus())[0]!.tags).toEqual(tags)

  for (const old of ['tags:\n  - a\n  - b', 'tags:\n- a\n- b', 'tags: [a, b]']) {
    write(`---\nx: 1\n${old}\ny: 2\n---\nText`)
    await setWikiTags(...PAGE, [])
    expect(read()).toBe('---\nx: 1\ntags: []\ny: 2\n---\nText')
  }
})

test.each<[before: string, patch: Record<string, string | null>, after: string]>([
  [
    'Text',
    { status: ' in\r\nreview ', due: '2025-05-01' },
    '---\nstatus: "in review"\ndue: 2025-05-01\n---\n\nText',
  ],
  ['---\nstatus: a\n---\n\nText', { status: null }, '\nText'],
  [
    '---\r\nx: 1\r\nStatus: a\r\n---\r\nText',
    { ' status ': 'b', due: ' ' },
    '---\nx: 1\nstatus: b\n---\n\nText',
  ],
  // The names of a person, which are found only as a list.
  [
    '---\naliases:\n  - Ann\n  - Ann L.\nx: 1\n---\n',
    { aliases: 'Ann, "安", Ann: L' },
    '---\naliases: [Ann, 安, "Ann: L"]\nx: 1\n---\n\n',
  ],
  [
    '---\naliases: [a]\nsummary: |\n  one\n\n  two\nx: 1\n---\n',
    { Aliases: '[]', summary: 'three' },
    '---\nsummary: three\nx: 1\n---\n\n',
  ],
])('%j with %j', async (before, patch, after) => {
  write(before)
  await setWikiFrontmatter(...PAGE, patch)
  expect(read()).toBe(after)
})

test('the answer is what the page has now; a property that Ombrel manages refuses the whole change', async () => {
  write('---\ntags:\n  - a\nowner: "Ann \\"A\\""\n---\n\n')
  expect(await setWikiFrontmatter(...PAGE, { url: 'https://a.b/?c' })).toEqual({
    owner: 'Ann "A"',
    url: 'https://a.b/?c',
  })
  const before = read()
  for (const key of ['Title', 'TAGS', 'last_verified']) {
    await expect(setWikiFrontmatter(...PAGE, { owner: 'Bo', [key]: 'x' })).rejects.toThrow(
      `"${key}" is managed by Ombrel and can't be edited here. Properties you can set: type, source,`,
    )
  }
  expect(read()).toBe(before)
})
