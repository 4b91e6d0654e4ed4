/*
 * Writes real page files and checks what the entity list, the search for names in a text, the
 * graph and the latest mentions make of them. The order of the `page` calls matters: the first
 * page written counts as the newest, and expected results rely on that. The clock is set by hand
 * because the entity list is cached in its module and outlives a test.
 */
import { utimesSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { writeData } from '../../../testing/stored-meeting.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { listEntities } from './entities.ts'
import { entitiesInText, knowledgeGraph, latestMentions } from './entity-links.ts'

useFreshHome()

// Each test runs an hour after the one before it, so that no cached list is left.
let now = new Date(2026, 2, 1).getTime()
// Only `Date` is faked, so real timers still run for code that waits.
beforeEach(() => {
  now += 3_600_000
  vi.useFakeTimers({ toFake: ['Date'], now })
})
afterEach(() => void vi.useRealTimers())

/**
 * Never reset, so times keep falling across tests, by one second per page.
 */
let written = 0
/** Each page is older than the one written before it. */
function page(path: string, content: string): void {
  const file = `wiki/${path}`
  writeData(file, content)
  written += 1
  // This has to follow the write, which sets the time of the file itself.
  utimesSync(dataPath(file), 1_700_000_000 - written, 1_700_000_000 - written)
}

test('people and projects are listed with the names from their pages, and found in texts by these', async () => {
  page('work/wiki/people/ann-lee.md', '---\naliases: ["李安", A, Annie]\n---\n\n# Ann Lee (Acme)\n')
  page('work/wiki/people/o-neil.md', "# O'Neil\n")
  // The file name no longer fits the heading, so "Jan" is kept as an alias.
  page('work/wiki/people/jan.md', '# Jan Smit')
  page('work/wiki/projects/harbor.md', '---\ntitle: "Harbor （港口）"\naliases:\n  - HB\n---\n')
  page('home/wiki/entities/x.md', '---\ntitle: Rex\ntags: [dog, person]\n---\n')
  // Without a title or heading, the name comes from the file. The tag "personal" is not "person",
  // so this is a project.
  page('home/wiki/entities/old-boat.md', '---\ntags: [personal]\n---\n')
  page('home/wiki/people/a.md', 'One letter is no name.')
  // Only files directly in the folder count, so a page one level deeper is no entity.
  page('home/wiki/people/more/ben.md', '# Ben')
  page('.old/wiki/people/cara.md', '# Cara')
  const known = await listEntities()
  expect(known.map(({ name, aliases, kind }) => [name, aliases, kind])).toEqual([
    ['Ann Lee', ['李安', 'Annie'], 'person'],
    ["O'Neil", [], 'person'],
    ['Jan Smit', ['Jan'], 'person'],
    ['Harbor', ['HB'], 'project'],
    ['Rex', [], 'person'],
    ['Old Boat', [], 'project'],
  ])
  expect(known[0]).toMatchObject({ wiki: 'work', relPath: 'wiki/people/ann-lee.md' })

  page('home/wiki/people/dora.md', '# Dora')
  // The list is read again once 60,000 ms have passed: at 59,999 it still has 6 entries, and one
  // millisecond later Dora is the seventh.
  vi.setSystemTime(now + 59_999)
  expect(await listEntities()).toHaveLength(6)
  vi.setSystemTime(now + 60_000)
  expect(await listEntities()).toHaveLength(7)
  const named = async (text: string) => (await entitiesInText(text)).map(({ name }) => name)
  // The result follows the order of the list, not of the text, so Dora comes last although the
  // text names her first.
  expect(await named('what did dora and Ann say about HB?')).toEqual(['Ann Lee', 'Harbor', 'Dora'])
  expect(await named('annual planning')).toEqual([])
})

test('the graph has the latest pages, the people and projects that they mention, and others as far as there is room', async () => {
  page('work/wiki/people/ann-lee.md', '# Ann Lee\n\nWorks with Ben Ito.')
  page('work/wiki/people/ben-ito.md', '# Ben Ito')
  page('work/wiki/projects/harbor.md', '# Harbor')
  page('work/raw/meetings/sync.md', '# Sync\n\nAnn Lee on Harbor.')
  page('work/raw/journal/2026-03-01.md', '# Journal\n\nHarbor')
  page('work/wiki/alone.md', '# Harboring nobody')
  page('work/wiki/late.md', '# Ben Ito again')
  page('work/wiki/projects/zebra.md', '# Zebra')
  // Zebra and the "Ben Ito again" page fall outside the limit. Harbor comes before Ben Ito,
  // although its page is older, because the meeting and the journal mention it.
  const { nodes, links } = await knowledgeGraph(3)
  expect(nodes.map(({ title, kind, mtime }) => [title, kind, mtime > 0])).toEqual([
    ['Ann Lee', 'person', false],
    ['Harbor', 'project', false],
    ['Ben Ito', 'person', false],
    ['Sync', 'meeting', true],
    ['Journal', 'journal', true],
  ])
  const [ann, harbor] = ['work/wiki/people/ann-lee.md', 'work/wiki/projects/harbor.md']
  expect(links).toEqual([
    { source: 'work/raw/meetings/sync.md', target: ann },
    { source: 'work/raw/meetings/sync.md', target: harbor },
    { source: 'work/raw/journal/2026-03-01.md', target: harbor },
  ])
  // Eight pages were written, but even without a limit given only seven become nodes.
  expect((await knowledgeGraph()).nodes).toHaveLength(7)
})

test('of each page, whole paragraphs tell about a person; of an endless one, the sentences that name them', async () => {
  page('work/wiki/people/ann-lee.md', '# Ann Lee')
  // "More pay." does not name Ann but stands under her heading, so it is kept. "It rained." is
  // dropped.
  page('work/raw/doc/one.md', '# 1:1 Ann Lee\n\n## Wishes\n\nMore pay.\n\nIt rained.\n\nAnn is away in May.')
  // The name is only in the front matter, yet the whole body counts, and the front matter is left
  // out of the text.
  page('work/raw/doc/two.md', '---\nwith: Ann Lee\n---\n\n# Sync\n\nWe met.')
  page(
    'work/raw/doc/three.md',
    `${'It rained. '.repeat(200)}Ann Lee was there, and sang. ${'It rained. '.repeat(200)}`,
  )
  // One sentence of 7 + 300 × 5 = 1507 characters cannot be narrowed down further, so it is cut at
  // 1000.
  page('work/raw/doc/four.md', `Ann Lee${' sang'.repeat(300)}`)
  const [told] = [...(await latestMentions(4)).values()]
  expect(told!.map(({ text }) => text)).toEqual([
    '# 1:1 Ann Lee ## Wishes More pay. Ann is away in May.',
    '# Sync We met.',
    'Ann Lee was there, and sang.',
    `Ann Lee${' sang'.repeat(300)}`.slice(0, 1000),
  ])
})
