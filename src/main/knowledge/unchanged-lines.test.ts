/*
 * Builds pages from randomly chosen pieces, changes them, and compares the whole file with one put
 * together from the same pieces. Each round writes a page and a second one that links to it, then
 * sets properties, tags and title and moves the page, so every step starts from the file that the
 * step before has left. `pageWith` makes both the input and the expected text, so even a lost
 * blank or another line end shows up.
 */
import { rmSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { WikiPageMeta } from '../../shared/contract/wiki.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { random } from '../../testing/random.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { renameWikiPage } from '../search/rename-page.ts'
import { moveWikiPage } from './move-page.ts'
import { listWikiPages } from './page-list.ts'
import { setWikiFrontmatter, setWikiTags } from './page-properties.ts'

useFreshHome()

/** Ways in which people and programs write the tags "a" and "b", each followed by the result when "c" replaces "b". */
const TAGS = [
  ['tags: [a, b]', 'tags: [a, c]'],
  ['tags:\n- a\n- b', 'tags:\n- a\n- c'],
  ['tags:\n  - a # one\n  # two\n  - b  ', 'tags:\n  - a # one\n  - c'],
  ["tags : ['a',\n  b]\t", "tags : ['a',\n  c]\t"],
  ['Tags: a, b', 'Tags: [a, c]'],
  ['tags: [a, #b]', 'tags: [a, c]'],
  ['tags:\n  - >-\n    a\n  - b', 'tags:\n  - >-\n    a\n  - c'],
] as const
/**
 * Renaming to "New" always puts the value in quotes, while a comment, a quoted key and blanks at
 * the end stay.
 */
const TITLES = [
  ['title: Old', 'title: "New"'],
  ['title: "Old" # mine', 'title: "New" # mine'],
  ['title: Old # mine', 'title: "New" # mine'],
  ['title: >-\n  Old', 'title: "New"'],
  ["'title':\t'Old'  ", `'title': "New"  `],
] as const
/**
 * Several of these only look like tags or a title, inside a block of text, a comment or a nested
 * property, and must not be taken for the page's own.
 */
const OTHERS = [
  'aliases: [Büro, "Ann, Lee"]',
  'summary: |\n  tags: [no]\n\n  ---\n  - x  ',
  '# tags: [no]',
  'header:\n  title: no\n  tags: [no]',
  'related: "[[Old]]"',
  'keywords: &k [x]\nothers: *k',
  'no property',
  "quoted: 'it''s: [odd'",
  'status:',
  '',
  'created: 2024-01-01\t',
  'Größe: 5'.normalize('NFD'),
]
const TEXTS = [
  '',
  'Text',
  '\n# Old\n\nText  \n',
  '# Old\n\n---\ntags: [no]\n---\n',
  'Text\n\n***\n\n# Old\n# Two\n\n',
]

test('changing tags, properties, title or links leaves every other line of a page exactly as it was', async () => {
  const [place, path] = [['work', 'wiki/a.md'] as const, 'wiki/work/wiki/a.md']
  for (let seed = 1; seed <= 200; seed++) {
    const below = random(seed)
    const any = <Item>(items: readonly Item[]) => items[below(items.length)]!
    const others = OTHERS.filter(() => below(3) === 0)
    // The "+ 1" lets the title also stand after the last of the other lines: with three of them,
    // `at` can be 0 to 3.
    const at = below(others.length + 1)
    const [[tags, newTags], [title, newTitle], text] = [any(TAGS), any(TITLES), any(TEXTS)]
    const [mark, first, last] = [any(['', '\ufeff']), any(['---', '--- ']), any(['---', '---\t', '...'])]
    const lineEnd = any(['\n', '\r\n'])
    // This page has no title and another heading, so that "[[Old]]" can only mean the first page.
    const linking = (link: string) => pageWith('', tags, text.replace('# Old', '# Other') + link)
    const pageWith = (title: string, tags: string, text: string) =>
      mark +
      [first, ...others.slice(0, at), title, ...others.slice(at), tags, last, text]
        .join('\n')
        .replaceAll('\n', lineEnd)

    writeData(path, pageWith(title, tags, text))
    writeData('wiki/work/wiki/b.md', linking('[[Old]]'))
    await setWikiFrontmatter(...place, { owner: 'Bo' })
    await setWikiFrontmatter(...place, { owner: null })
    const [{ tags: known }] = (await listWikiPages()) as [WikiPageMeta]
    // Writing back the same tags must keep their form: "Tags: a, b" gets brackets only below,
    // where the tags really change.
    await setWikiTags(...place, known!)
    expect(readData(path)).toBe(pageWith(title, tags, text))

    await setWikiTags(...place, ['a', 'c'])
    expect(readData(path)).toBe(pageWith(title, newTags, text))
    await renameWikiPage(...place, 'New')
    const renamed = pageWith(newTitle, newTags, text.replace('# Old', '# New'))
    expect(readData(path)).toBe(renamed)
    expect(readData('wiki/work/wiki/b.md')).toBe(linking('[[New]]'))
    await moveWikiPage(...place, `to-${seed}`)
    expect(readData(`wiki/to-${seed}/wiki/a.md`)).toBe(renamed)
    // The next round writes to the same paths and must not list the page moved in this one.
    rmSync(dataPath('wiki'), { recursive: true })
  }
})
