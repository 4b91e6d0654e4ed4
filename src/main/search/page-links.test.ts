import { utimesSync } from 'node:fs'
import { afterEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { backlinks, linkMentions, mentionsToLink } from './page-links.ts'

useFreshHome()
afterEach(() => vi.useRealTimers())

test('pages that link to a page are told apart from those that only mention its title', async () => {
  const pages = {
    'work/wiki/alpha.md': '# Alpha\nAlpha [[Alpha]]',
    'work/wiki/label.md': `---\nx: Alpha\n---\n${'word '.repeat(20)}\nsee [[ALPHA#Part|it]] and Alpha`,
    'home/raw/doc/named.md': 'All about alpha.',
    'work/wiki/not.md':
      '# Alpha talk\n[[Alpha# Part]] alphabet `[[Alpha]]` a/alpha.png [x](alpha) https://a.b/?q=alpha',
    'shared/raw/shared/theirs.md': 'Alpha',
    'home/raw/doc/program.md': '---\nsource: a.py\n---\n## Full text\n\nstart(alpha)',
  }
  for (const [at, [path, text]] of Object.entries(pages).entries()) {
    writeData(`wiki/${path}`, text)
    utimesSync(dataPath('wiki', path), 1000 - at, 1000 - at)
  }
  expect(await backlinks('work', 'wiki/alpha.md')).toEqual([
    {
      ...{ wiki: 'work', section: 'wiki', relPath: 'wiki/label.md', title: 'label', mtime: 999_000 },
      ...{
        snippet: `${'word '.repeat(11)}see [[ALPHA#Part|it]] and Alpha`,
        matchStart: 0,
        matchLen: 0,
        hits: 1,
      },
    },
  ])
  const mentions = await mentionsToLink('work', 'wiki/alpha.md')
  expect(mentions.map(({ snippet }) => snippet)).toEqual(['All about alpha.'])
  expect(await backlinks('work', 'wiki/none.md')).toEqual([])
})

test('a link by the file of a page counts, unless it leads to another page', async () => {
  writeData('wiki/work/wiki/Papers/Müller 2021.md', '---\ntitle: Sleep spindles\n---\n')
  writeData('wiki/work/wiki/Papers/Notes.md', '---\ntitle: Other notes\n---\n')
  writeData('wiki/work/wiki/a.md', '# Notes\nSleep spindles in [[Müller 2021]], [[Notes]]')
  writeData('wiki/work/wiki/b.md', 'Sleep spindles in [[Papers/müller 2021|his paper]]')
  writeData('wiki/work/wiki/c.md', 'Sleep spindles by Müller 2021')
  const titles = (hits: { title: string }[]) => hits.map(({ title }) => title).sort()
  expect(titles(await backlinks('work', 'wiki/Papers/Müller 2021.md'))).toEqual(['Notes', 'b'])
  expect(titles(await mentionsToLink('work', 'wiki/Papers/Müller 2021.md'))).toEqual(['c'])
  expect(await backlinks('work', 'wiki/Papers/Notes.md')).toEqual([])
})

test('links to a page with the same title in another wiki don’t hide those to this one', async () => {
  for (const wiki of ['home', 'travel']) writeData(`wiki/${wiki}/wiki/plan.md`, '# Plan')
  writeData('wiki/home/wiki/a.md', 'see [[Plan]]')
  utimesSync(dataPath('wiki/home/wiki/a.md'), 1000, 1000)
  for (let at = 0; at < 30; at++) writeData(`wiki/travel/wiki/trip ${at}.md`, 'see [[Plan]]')
  expect(await backlinks('home', 'wiki/plan.md')).toMatchObject([{ wiki: 'home', title: 'a' }])
  expect(await backlinks('travel', 'wiki/plan.md')).toHaveLength(30)
})

test('the backlinks of a person’s page are the pages that mention the person or link to the page', async () => {
  // The list of people is cached for a minute.
  vi.setSystemTime(Date.now() + 120_000)
  writeData('wiki/work/wiki/people/ann-lee.md', '---\naliases: [Annie]\n---\n# Ann Lee')
  writeData('wiki/work/wiki/a.md', '[[Ann Lee]] came')
  writeData('wiki/work/wiki/b.md', 'Annie came')
  writeData('wiki/work/wiki/people/ann.md', '# Ann')
  const found = await backlinks('work', 'wiki/people/ann-lee.md')
  expect(found.map(({ title }) => title).sort()).toEqual(['a', 'b'])
  // No links are offered for people. A link to "Ann" could otherwise be put into the name "Ann Lee".
  for (const name of ['ann-lee', 'ann'])
    expect(await mentionsToLink('work', `wiki/people/${name}.md`)).toEqual([])
})

test('backlinks come with the words around the mention, the latest page first', async () => {
  let written = 0
  const page = (path: string, content: string) => {
    writeData(`wiki/${path}`, content)
    written += 1
    utimesSync(dataPath('wiki', path), 1_700_000_000 - written, 1_700_000_000 - written)
  }
  const now = Date.now() + 600_000
  vi.setSystemTime(now)
  page('work/wiki/people/ann-lee.md', '---\naliases: [Ann]\n---\n\n# Ann Lee\n')
  page('work/wiki/plan.md', `# Plan\n\n${'before '.repeat(20)}\n\nAnn Lee  agreed. ${'after '.repeat(40)}`)
  page('work/raw/journal/2026-03-01.md', '# Planning for everybody, annually')
  page('home/raw/doc/x.md', '---\nfrom: Ann\n---\n\n# A letter\n\nann writes.')
  const found = await backlinks('work', 'wiki/people/ann-lee.md')
  expect(found).toMatchObject([
    { title: 'Plan', matchStart: 0, matchLen: 0, hits: 1 },
    { title: 'A letter', wiki: 'home', snippet: '# A letter ann writes.' },
  ])
  expect(found[0]!.snippet).toMatch(/^(?:before ){6,7}Ann Lee agreed\. (?:after ?)+\w*$/)

  page('home/wiki/people/fedor.md', '# Фёдор Котов')
  page('home/raw/doc/y.md', 'Ещё раз: Федор Котов и Άννα в İzmir.')
  vi.setSystemTime(now + 60_000)
  expect(await backlinks('home', 'wiki/people/fedor.md')).toMatchObject([
    { snippet: 'Ещё раз: Федор Котов и Άννα в İzmir.' },
  ])
  expect(await backlinks('work', 'wiki/plan.md')).toEqual([])
})

test.each([
  [
    '# Pricing sync\n\n![Pricing](assets/pricing-2.png) on pricing, Pricing',
    '# Pricing sync\n\n![Pricing](assets/pricing-2.png) on [[pricing]], Pricing',
  ],
  ['---\ntitle: Pricing\n---\n价格Pricing表', '---\ntitle: Pricing\n---\n价格[[Pricing]]表'],
  ['## Pricing\n`Pricing` [[Pricing]] pricing@a.com Pricing-team', null],
  ['---\nsource: fees.py\n---\n## Full text\n\nfee(Pricing)', null],
])('the first mention in the text of %j becomes a link', async (before, after) => {
  writeData('wiki/work/wiki/a.md', before)
  expect(await linkMentions([['work', 'wiki/a.md']], ' Pricing ')).toBe(after ? 1 : 0)
  expect(readData('wiki/work/wiki/a.md')).toBe(after ?? before)
})

test('no page gets a link when one of the pages is missing', async () => {
  const pages: [string, string][] = [
    ['work', 'wiki/a.md'],
    ['work', 'wiki/b.md'],
    ['work', 'wiki/c.md'],
  ]
  writeData('wiki/work/wiki/a.md', 'Alpha')
  writeData('wiki/work/wiki/b.md', 'nothing any more')
  await expect(linkMentions(pages, 'Alpha')).rejects.toThrow('ENOENT')
  expect(readData('wiki/work/wiki/a.md')).toBe('Alpha')
  writeData('wiki/work/wiki/c.md', 'alpha')
  expect(await linkMentions(pages, 'Alpha')).toBe(2)
  expect(['a', 'b', 'c'].map((name) => readData(`wiki/work/wiki/${name}.md`))).toEqual([
    '[[Alpha]]',
    'nothing any more',
    '[[alpha]]',
  ])
})
