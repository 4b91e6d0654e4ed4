import { readdirSync, readFileSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { afterEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { listWikiPages } from '../knowledge/page-list.ts'
import { deleteWikiPage } from '../knowledge/pages.ts'
import { dropToldIn } from '../knowledge/people-and-projects/untold.ts'
import { recordShown, recordWritten } from '../knowledge/people-and-projects/written-parts.ts'
import { renameWikiPage } from './rename-page.ts'

const refused = vi.hoisted(() => ({ path: '' }))
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  const renameSync: typeof fs.renameSync = (from, to) => {
    if (to === refused.path) throw Object.assign(new Error('full'), { code: 'ENOSPC', syscall: 'rename' })
    fs.renameSync(from, to)
  }
  return { ...fs, renameSync }
})

useFreshHome()
afterEach(() => {
  refused.path = ''
  vi.restoreAllMocks()
})

const FRONT = '---\ntitle: "New $& \\"name\\""\n'
const LONG = 'Text\n'.repeat(2000)
const HEADING = '# New $& "name"'

test.each([
  [
    '---\nvia: snap\ntitle: >\n  Old\nx: 1\n---\nIntro\n# Old\n# Two\n',
    `---\nvia: snap\n${FRONT.slice(4)}x: 1\n---\nIntro\n${HEADING}\n# Two\n`,
  ],
  [
    '---\r\nx: 1\r\n---\r\n# Old\r\nText',
    `${`${FRONT}x: 1\n---\n`.replaceAll('\n', '\r\n')}${HEADING}\r\nText`,
  ],
  ['---\ntitle: Trip\n---\n# Day 1\n# Trip', `${FRONT}---\n# Day 1\n# Trip`],
  ['# Old\nText', `${FRONT}---\n\n${HEADING}\nText`],
  ['---\ntitle: Old\n---\n\n', `${FRONT}---\n\n`],
  ['\ufeff# Old\nText', `\ufeff${FRONT}---\n\n${HEADING}\nText`],
  ['\ufeff---\nx: 1\n---\n# Old', `\ufeff${FRONT}x: 1\n---\n${HEADING}`],
  [`${LONG}# Part`, `${FRONT}---\n\n${LONG}# Part`],
  ['```sh\n# install\n```\n', `${FRONT}---\n\n\`\`\`sh\n# install\n\`\`\`\n`],
])('renaming the page %j changes its title and nothing else', async (before, after) => {
  writeData('wiki/work/wiki/a.md', before)
  await renameWikiPage('work', 'wiki/a.md', ' New $&\n"name" ')
  expect(readData('wiki/work/wiki/a.md')).toBe(after)
  expect((await listWikiPages())[0]!.title).toBe('New $& "name"')
})

const LINKS =
  '---\nx: 1\n---\nSee [[old plan]], [[Old Plan|the plan]], [[Old Plan\\|it]], [[Old Planet]], [[Old Plan#Costs]].\n`[[Old Plan]]`\n\n```\n[[Old Plan]]\n'

function writePages(): void {
  writeData('wiki/work/wiki/old.md', '# Old Plan\n')
  writeData('wiki/work/wiki/b.md', LINKS)
  writeData('wiki/home/raw/doc/c.md', '## [[Old Plan]]')
  writeData('wiki/shared/raw/shared/d.md', '[[Old Plan]]')
}

const texts = () =>
  ['work/wiki/old.md', 'work/wiki/b.md', 'home/raw/doc/c.md', 'shared/raw/shared/d.md'].map((path) =>
    readData(`wiki/${path}`),
  )

test('renaming a page changes the links to it, but not those in code or in pages shared by others', async () => {
  writePages()
  // The second call begins while the first is still running.
  await Promise.all([
    renameWikiPage('work', 'wiki/old.md', 'Middle'),
    renameWikiPage('work', 'wiki/old.md', 'New'),
  ])
  expect(texts()).toEqual([
    '---\ntitle: "New"\n---\n\n# New\n',
    LINKS.replace('[[old plan]]', '[[New]]')
      .replace(/\[\[Old Plan(?=\\?\|)/g, '[[New')
      .replace('Old Plan#', 'New#'),
    '## [[New]]',
    '[[Old Plan]]',
  ])
})

test('a page whose links are changed keeps its date, and is left alone if it cannot be decoded', async () => {
  writePages()
  const [old, latin] = [dataPath('wiki/work/wiki/b.md'), dataPath('wiki/work/wiki/latin.md')]
  utimesSync(old, 1000, 1000)
  const bytes = Buffer.from('[[Old Plan]] für Köln', 'latin1')
  writeFileSync(latin, bytes)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await renameWikiPage('work', 'wiki/old.md', 'New')
  expect(readFileSync(old, 'utf8')).toContain('[[New]]')
  expect(Math.floor(statSync(old).mtimeMs / 1000)).toBe(1000)
  expect(readFileSync(latin).equals(bytes)).toBe(true)
  await expect(renameWikiPage('work', 'wiki/latin.md', 'Latin')).rejects.toThrow('would lose some here')
  expect(readFileSync(latin).equals(bytes)).toBe(true)
})

test('a link that another program has written since the pages were listed is changed too', async () => {
  writePages()
  await listWikiPages()
  writeData('wiki/work/wiki/late.md', 'See [[Old Plan]]')
  await renameWikiPage('work', 'wiki/old.md', 'New')
  expect(readData('wiki/home/raw/doc/c.md')).toBe('## [[New]]')
  await vi.waitFor(() => expect(readData('wiki/work/wiki/late.md')).toBe('See [[New]]'))
})

test('a link is found even if its accents are stored in another way, and the rest of the page stays as it is', async () => {
  const links = (title: string) => `Größe: [[${title}]]`.normalize('NFD')
  writeData('wiki/work/wiki/old.md', '# Büro')
  writeData('wiki/work/wiki/b.md', links('Büro'))
  await renameWikiPage('work', 'wiki/old.md', 'New')
  expect(readData('wiki/work/wiki/b.md')).toBe(links('New'))
})

test('when two pages have the same title, only links in the wiki of the renamed one change, unless both lie there', async () => {
  writePages()
  writeData('wiki/home/wiki/other.md', '# OLD plan')
  await renameWikiPage('work', 'wiki/old.md', 'New')
  expect(texts().slice(1, 3)).toEqual([expect.stringContaining('See [[New]]'), '## [[Old Plan]]'])

  writePages()
  writeData('wiki/work/wiki/twin.md', '# OLD plan')
  await renameWikiPage('work', 'wiki/old.md', 'New')
  expect(texts()[1]).toBe(LINKS)
})

test('nothing changes when one of the pages that link to the renamed one cannot be written', async () => {
  writePages()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const before = texts()
  for (const path of ['work/wiki/old.md', 'work/wiki/b.md', 'home/raw/doc/c.md']) {
    refused.path = dataPath('wiki', path)
    await expect(renameWikiPage('work', 'wiki/old.md', 'New')).rejects.toThrow('the disk is full')
    expect(texts()).toEqual(before)
  }
  expect(readdirSync(dataPath('wiki/work/wiki'))).toEqual(['b.md', 'old.md'])
})

test('a page cannot get an empty title, or one that links cannot hold', async () => {
  writePages()
  await expect(renameWikiPage('work', 'wiki/old.md', ' \n')).rejects.toThrow('Title cannot be empty')
  for (const title of ['Plan [2]', 'A|B', 'Use `npm`'])
    await expect(renameWikiPage('work', 'wiki/old.md', title)).rejects.toThrow('no link can hold that title')
  await expect(renameWikiPage('work', 'wiki/none.md', 'New')).rejects.toThrow('ENOENT')
  expect(texts()[0]).toBe('# Old Plan\n')
})

test('what Ombrel has written from a page goes with it after a new title, too', async () => {
  const part = '- Ann moves in May. [[Old Plan]]\n'
  const place = { wiki: 'work', relPath: 'wiki/people/ann.md' }
  writeData('wiki/work/wiki/old.md', '# Old Plan\n\nAnn moves in May.\n')
  writeData('wiki/work/wiki/people/ann.md', `# Ann\n\n## Current\n\n${part}`)
  recordWritten(place, [part])
  recordShown(place, [part], [])
  await renameWikiPage('work', 'wiki/old.md', 'New Plan')
  expect(readData('wiki/work/wiki/people/ann.md')).toContain('[[New Plan]]')
  const text = readData('wiki/work/wiki/old.md')
  await deleteWikiPage('work', 'wiki/old.md')
  await dropToldIn({ wiki: 'work', relPath: 'wiki/old.md' }, text)
  expect(readData('wiki/work/wiki/people/ann.md')).toBe('# Ann\n\n')
})
