import { existsSync, linkSync, mkdirSync, renameSync, rmSync, symlinkSync, utimesSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { keepListForNextStart, listWikiPages, pageMoved } from './page-list.ts'
import { pageText } from './page-text.ts'
import { deleteWikiPage, newWikiPage, pagesChanged, readWikiPage, writePageBody } from './pages.ts'

/** Macs usually take "Plan" and "plan" for the same name. */
const disk = vi.hoisted(() => ({ ignoresCase: false }))
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  const nameOnDisk = (path: string) => {
    const likeIt = (name: string) => name.toLowerCase() === basename(path).toLowerCase()
    return join(dirname(path), fs.readdirSync(dirname(path)).find(likeIt) ?? basename(path))
  }
  const statSync = (path: string, options?: object) =>
    fs.statSync(disk.ignoresCase ? nameOnDisk(path) : path, options)
  return { ...fs, statSync }
})

useFreshHome()
afterEach(() => vi.useRealTimers())

test('the list has every page with its title and the properties from its beginning', async () => {
  expect(await listWikiPages()).toEqual([])
  const front = (lines: string, rest = '') => `---\n${lines}\n---\n${rest}`
  const pages: [path: string, text: string, shown: object][] = [
    ['work/wiki/a.md', front('x: A', 'Intro\n## C\n# B \n'), { section: 'wiki', title: 'B' }],
    ['work/wiki/trip.md', front('title: Trip notes', '# Day 1\n'), { section: 'wiki', title: 'Trip notes' }],
    [
      'work/wiki/untitled.md',
      front('title: "Untitled"', '# Plan for May\n'),
      { section: 'wiki', title: 'Plan for May' },
    ],
    ['work/wiki/untitled-2.md', front('title: "Untitled"'), { section: 'wiki', title: 'Untitled' }],
    ['work/wiki/assets/cars.md', '# Cars', { section: 'wiki', title: 'Cars' }],
    ['work/wiki/people/index.md', '## only a small heading', { section: 'wiki', title: 'index' }],
    [
      'work/raw/doc/a/Plan.MD',
      front('source: "a \\"b\\".pdf"\nvia: "snap"\ntags: ["a", \'b, c\',]'),
      { section: 'raw/doc', title: 'Plan', source: 'a "b".pdf', via: 'snap', tags: ['a', 'b, c'] },
    ],
    [
      'home/raw/notes/x.md',
      front('via: web\ntags:\n  - x\n  - y z\nother: 1'),
      { title: 'x', tags: ['x', 'y z'] },
    ],
    ['home/raw/notes/y.md', front('tags:\n- x\nsource:'), { title: 'y', tags: ['x'] }],
    [
      'home/raw/notes/z.md',
      front(`tags: [far]\nlong: ${'x'.repeat(9000)}`, '# Z'),
      { title: 'z', tags: ['far'] },
    ],
  ]
  for (const [at, [path, text]] of pages.entries()) {
    writeData(`wiki/${path}`, text)
    utimesSync(dataPath('wiki', path), 1000 - at, 1000 - at)
  }
  for (const path of [
    'notes.md',
    'raw/notes.md',
    'raw/doc/assets/plan.md',
    'wiki/index.md',
    'wiki/log.md',
    'wiki/.a.md',
    'wiki/a.txt',
  ])
    writeData(`wiki/work/${path}`, '# Hidden')
  symlinkSync(dataPath('wiki', 'work', 'wiki', 'a.md'), dataPath('wiki', 'home', 'raw', 'notes', 'link.md'))

  const expected = pages.map(([path, , shown], at) => {
    const [wiki, ...rest] = path.split('/')
    return { wiki, section: 'raw/notes', relPath: rest.join('/'), mtime: (1000 - at) * 1000, ...shown }
  })
  expect(await listWikiPages()).toEqual(expected)
})

test('a new page gets a file name that is free and that the list does not leave out', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-10-01T08:00:00.000Z') })
  expect(await newWikiPage('work', ' ')).toBe('wiki/untitled.md')
  expect(await newWikiPage('work', 'Untitled')).toBe('wiki/untitled-2.md')
  expect(await newWikiPage('work', 'Log')).toBe('wiki/log-2.md')
  expect((await newWikiPage('work', 'x'.repeat(200))).length).toBe('wiki/.md'.length + 60)
  await newWikiPage('work', 'Say "hi"')
  expect(await readWikiPage('work', 'wiki/say-hi.md')).toEqual({
    content: '---\ntitle: "Say \\"hi\\""\ncreated: "2026-10-01T08:00:00.000Z"\n---\n\n',
  })
  expect(await listWikiPages()).toHaveLength(5)
  await expect(newWikiPage('..', 'x')).rejects.toThrow('Invalid wiki name')
})

test('writing the text of a page leaves its front matter as it is, and the next listing has the new text', async () => {
  const front = '---\r\ntitle:   "A"\r\ncustom: [x]\r\n---\r\n'
  writeData('wiki/work/wiki/a.md', `${front}old`)
  utimesSync(dataPath('wiki/work/wiki/a.md'), 1000, 1000)
  const contents = async () => (await listWikiPages()).map(pageText)
  expect(await contents()).toEqual([`${front}old`])
  await writePageBody('work', 'wiki/a.md', '# New\n\n \n')
  expect(readData('wiki/work/wiki/a.md')).toBe(`${front}# New\r\n`)
  expect(await contents()).toEqual([`${front}# New\r\n`])

  // The editor sends the next text without waiting for the last one to be stored.
  await Promise.all(
    ['long '.repeat(1_000_000), 'short'].map((body) => writePageBody('work', 'wiki/a.md', body)),
  )
  expect(readData('wiki/work/wiki/a.md')).toBe(`${front}short\r\n`)

  await writePageBody('work', 'wiki/a.md', 'next', 'short\r\n')
  await expect(writePageBody('work', 'wiki/a.md', 'late', 'short\r\n')).rejects.toThrow('has just changed')
  expect(readData('wiki/work/wiki/a.md')).toBe(`${front}next\r\n`)

  writeData('wiki/work/wiki/a.md', '---\r\nx: 1\r\n---\r\none\r\ntwo\r\n')
  await writePageBody('work', 'wiki/a.md', 'one\n2\n')
  expect(readData('wiki/work/wiki/a.md')).toBe('---\r\nx: 1\r\n---\r\none\r\n2\r\n')

  // Two programs have written here. Each line keeps its end.
  writeData('wiki/work/wiki/a.md', 'one\r\ntwo\r\nthree\nfour\r\nfive\n')
  await writePageBody('work', 'wiki/a.md', 'one\n2\n2a\nthree\nfour\nfive\n')
  expect(readData('wiki/work/wiki/a.md')).toBe('one\r\n2\r\n2a\nthree\nfour\r\nfive\n')
  await writePageBody('work', 'wiki/a.md', 'one\nfour\nfive\n')
  expect(readData('wiki/work/wiki/a.md')).toBe('one\r\nfour\r\nfive\n')

  // What the user writes between two rules stays text.
  writeData('wiki/work/wiki/a.md', 'old')
  for (const body of ['---\nAnn: call her\n---\nMore\n', '---\nOnly text\n---\n', '# Plan\n']) {
    await writePageBody('work', 'wiki/a.md', body)
    expect(splitFrontmatter(readData('wiki/work/wiki/a.md')).body).toBe(body)
  }

  await expect(writePageBody('work', 'wiki/a.MD', '')).rejects.toThrow('Only .md pages are writable')
  await expect(writePageBody('work', 'wiki/none.md', '')).rejects.toThrow('ENOENT')
  expect(existsSync(dataPath('wiki/work/wiki/none.md'))).toBe(false)
})

test('a deleted page is no longer listed, and deleting it again does not fail', async () => {
  const changed = vi.fn()
  const forget = pagesChanged.on(changed)
  writeData('wiki/work/wiki/a.md', 'x')
  await deleteWikiPage('work', 'wiki/a.md')
  await deleteWikiPage('work', 'wiki/a.md')
  expect(await listWikiPages()).toEqual([])
  expect(changed).toHaveBeenCalledTimes(2)
  forget()
  rmSync(dataPath('wiki'), { recursive: true })
  expect(await listWikiPages()).toEqual([])
})

test('a page that another program has renamed or moved is the same one, unlike a new file in place of a deleted one', async () => {
  const moved = vi.fn()
  const forget = pageMoved.on(moved)
  const path = (name: string) => dataPath('wiki/work/wiki', name)
  for (const name of ['plan', 'old', 'kept']) writeData(`wiki/work/wiki/${name}.md`, `# ${name}\n`)
  await listWikiPages()
  mkdirSync(path('trips'))
  renameSync(path('plan.md'), path('trips/Plan 2027.md'))
  rmSync(path('old.md'))
  writeData('wiki/work/wiki/new.md', '# new\n')
  utimesSync(path('new.md'), 1000, 1000)
  linkSync(path('kept.md'), path('copy.md'))

  const from = { wiki: 'work', relPath: 'wiki/plan.md' }
  const findMoved = async () => (await listWikiPages()).filter(({ movedFrom }) => movedFrom)
  expect(await findMoved()).toMatchObject([{ relPath: 'wiki/trips/Plan 2027.md', movedFrom: from }])
  writeData('wiki/work/wiki/trips/Plan 2027.md', '# Plan, with more text\n')
  expect(await findMoved()).toMatchObject([{ title: 'Plan, with more text', movedFrom: from }])
  expect(moved.mock.calls).toEqual([[from, { wiki: 'work', relPath: 'wiki/trips/Plan 2027.md' }]])
  forget()

  // This also holds while Ombrel is closed.
  keepListForNextStart()
  renameSync(path('new.md'), path('trips/new.md'))
  vi.resetModules()
  const restarted = await import('./page-list.ts')
  const found = (await restarted.listWikiPages()).find(({ title }) => title === 'new')
  expect(found).toMatchObject({ relPath: 'wiki/trips/new.md', movedFrom: { relPath: 'wiki/new.md' } })
})

test('a page that moves while the pages are listed is the same one, too', async () => {
  const moved = vi.fn()
  const forget = pageMoved.on(moved)
  writeData('wiki/work/wiki/plan.md', '# plan\n')
  writeData('wiki/work/raw/doc/other.md', '# other\n')
  await listWikiPages()
  const listing = listWikiPages()
  // The first page has been read in its old place. The other folder comes next.
  renameSync(dataPath('wiki/work/wiki/plan.md'), dataPath('wiki/work/raw/doc/plan.md'))
  await listing
  await listWikiPages()
  const places = ['wiki/plan.md', 'raw/doc/plan.md'].map((relPath) => ({ wiki: 'work', relPath }))
  expect(moved.mock.calls).toEqual([places])
  forget()
})

test('once a new page lies where another one was until it moved, the new one is not taken for it, even when it is deleted', async () => {
  const path = (name: string) => dataPath('wiki/work/wiki', name)
  writeData('wiki/work/wiki/plan.md', '# May\n')
  await listWikiPages()
  renameSync(path('plan.md'), path('may.md'))
  await listWikiPages()
  writeData('wiki/work/wiki/plan.md', '# June\n')
  await listWikiPages()
  rmSync(path('plan.md'))
  const pages = await listWikiPages()
  expect(pages).toMatchObject([{ title: 'May' }])
  expect(pages[0]!.movedFrom).toBeUndefined()
})

test('a page that another program only gives capitals is the same one, too', async () => {
  writeData('wiki/work/wiki/plan.md', '# plan\n')
  await listWikiPages()
  renameSync(dataPath('wiki/work/wiki/plan.md'), dataPath('wiki/work/wiki/Plan.md'))
  disk.ignoresCase = true
  const [page] = await listWikiPages()
  disk.ignoresCase = false
  expect(page).toMatchObject({ relPath: 'wiki/Plan.md', movedFrom: { relPath: 'wiki/plan.md' } })
})
