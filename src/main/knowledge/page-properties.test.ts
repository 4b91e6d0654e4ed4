/*
 * Checks how setting tags or properties rewrites the front matter of a page, by comparing the
 * whole text of the file with what is expected. The tests store a page, call one of the two
 * setters and read the file back, so that quotes, notes, line ends and the order of lines count
 * too. They share one page path, and each write replaces the text from the step before.
 */
import { expect, test } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { listWikiPages } from './page-list.ts'
import { setWikiFrontmatter, setWikiTags } from './page-properties.ts'

useFreshHome()
/**
 * A tuple, since TypeScript doesn't let a plain array be spread into two fixed parameters. The two
 * helpers below spell out the same place, so all three must change together.
 */
const PAGE = ['work', 'wiki/a.md'] as const
const write = (text: string) => writeData('wiki/work/wiki/a.md', text)
const read = () => readData('wiki/work/wiki/a.md')

test('new tags are simplified, and tags that the page already has stay as they are', async () => {
  const many = Array.from({ length: 20 }, (_, at) => `Tag ${at}`)
  write('Text')
  // "Sales Q3" becomes "sales-q3", so the third tag is a duplicate and is dropped, as is the empty
  // one. The dash is not among the characters that are removed.
  const tags = await setWikiTags(...PAGE, ['Sales Q3', '#urgent', 'sales-q3', '', ' – '])
  expect(tags).toEqual(['sales-q3', 'urgent', '–'])
  expect(read()).toBe('---\ntags: [sales-q3, urgent, "–"]\n---\n\nText')
  expect((await listWikiPages())[0]!.tags).toEqual(tags)

  // As a new tag, "Tag 0" would become "tag-0". It stays because the page has it already.
  write(`---\ntags: [${many.join(', ')}]\n---\n`)
  expect(await setWikiTags(...PAGE, [...many, 'One More'])).toEqual([...many, 'one-more'])
  expect(read()).toBe(`---\ntags: [${many.join(', ')}, one-more]\n---\n`)
})

// Each case is a way of writing the tags "a" and "b", and the result when "c" replaces "b".
test.each([
  ['tags:\n- a\n- b', 'tags:\n- a\n- c'],
  ['tags:\n  # mine\n  - "a" # first\n  # theirs\n  - b', 'tags:\n  # mine\n  - "a" # first\n  - c'],
  ['Tags: [b, a] # mine', 'Tags: [a, c] # mine'],
  ['tags: [\n  "a",\n  b\n]', 'tags: [\n  "a",\n  c\n]'],
  ['tags: [a,\n  b,]', 'tags: [a,\n  c,]'],
  ['tags: a, b', 'tags: [a, c]'],
  ['tags: b a # mine', 'tags: [a, c] # mine'],
  ['"tags": "b,a"', '"tags": [a, c]'],
  ['tags: [a, b', 'tags: [a, c]'],
])('changing the tags %j keeps the way in which they are written', async (written, changed) => {
  // The lines around the tags are traps: an unclosed bracket, a nested "tags" and a line without a
  // colon must all stay untouched.
  const around = (tags: string, lineEnd: string) =>
    `---\ntitle: it's [odd\n\n# a note\n${tags}\n# another\n\nrelated:\n- tags: [x]\nno property\n---\nText`.replaceAll(
      '\n',
      lineEnd,
    )
  for (const lineEnd of ['\n', '\r\n']) {
    write(around(written, lineEnd))
    expect((await listWikiPages())[0]!.tags!.toSorted()).toEqual(['a', 'b'])
    expect(await setWikiTags(...PAGE, ['a', 'c'])).toEqual(['a', 'c'])
    expect(read()).toBe(around(changed, lineEnd))
  }
})

test('tags that are not a list cannot be changed and stay as they are', async () => {
  for (const other of ['tags:\n  work: true', 'tags: {work: true}', 'tags: *mine']) {
    write(`---\n${other}\n---\n`)
    await expect(setWikiTags(...PAGE, ['a'])).rejects.toThrow('The tags of this page are not a list')
    expect(read()).toBe(`---\n${other}\n---\n`)
  }
})

// In "Lee, Ann, Bo, Cy", the existing item "Lee, Ann" is taken out first, and only the rest is
// split at commas. The value "[]" loses its brackets, which leaves no items, so the property is
// removed.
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
    '---\r\nx: 1\r\nStatus: b\r\n---\r\nText',
  ],
  // Aliases are written as a list.
  [
    '---\naliases:\n  - Ann\n  - Ann L.\nx: 1\n---\n',
    { aliases: 'Ann, "安", Ann: L' },
    '---\naliases:\n  - Ann\n  - 安\n  - "Ann: L"\nx: 1\n---\n',
  ],
  // A property that another program has written as a list stays a list.
  [
    '---\nperson:\n- "Lee, Ann"\n- Bo\nproject: [A]\n---\n',
    { person: 'Lee, Ann, Bo, Cy', project: 'B' },
    '---\nperson:\n- "Lee, Ann"\n- Bo\n- Cy\nproject: [B]\n---\n',
  ],
  [
    '---\nAliases: ["Lee, Ann", Bo]\n---\n',
    { Aliases: 'Lee, Ann, Bo, Cy' },
    '---\nAliases: ["Lee, Ann", Bo, Cy]\n---\n',
  ],
  [
    '---\naliases: [a]\nsummary: |\n  one\n\n  two\nx: 1\n---\n',
    { Aliases: '[]', summary: 'three' },
    '---\nsummary: three\nx: 1\n---\n',
  ],
])('the page %j is changed with the properties %j', async (before, patch, after) => {
  write(before)
  await setWikiFrontmatter(...PAGE, patch)
  expect(read()).toBe(after)
})

test('setting properties returns all of them, and fails if one is managed by Ombrel', async () => {
  write('---\ntags:\n  - a\nowner: "Ann \\"A\\""\n---\n\n')
  expect(await setWikiFrontmatter(...PAGE, { url: 'https://a.b/?c' })).toEqual({
    tags: 'a',
    owner: 'Ann "A"',
    url: 'https://a.b/?c',
  })
  const before = read()
  // The owner could be set, but one refused key, in capitals or not, must stop the whole patch
  // before anything is written.
  for (const key of ['Title', 'TAGS', 'last_verified']) {
    await expect(setWikiFrontmatter(...PAGE, { owner: 'Bo', [key]: 'x' })).rejects.toThrow(
      `"${key}" is managed by Ombrel and can't be edited here. Properties you can set: type, source,`,
    )
  }
  expect(read()).toBe(before)
})
