/*
 * Tests the wiki requests from an open page down to the files on disk. The requests are registered
 * anew on a fresh desk before each test, and the language model is replaced by a prepared answer.
 */
import { beforeEach, expect, test } from 'vitest'
import { createDesk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { readData } from '../../../testing/stored-meeting.ts'
import { registerRequests } from './register.ts'

useFreshHome()
useLocalPrograms()

let desk: ReturnType<typeof createDesk>
beforeEach(() => {
  desk = createDesk()
  // The desk must be in use before `registerRequests` runs, because the handlers are registered on
  // the current desktop.
  useDesktop(desk)
  registerRequests()
})

const openPage = () =>
  desk.seat.openPage(desk.windows.create({ route: '', width: 800, height: 600, show: true }))

test('a page can create a wiki and write in it', async () => {
  const page = openPage()
  const wiki = await page.ask('wiki:create', { name: 'Work' })
  const relPath = await page.ask('wiki:newPage', { wiki, title: 'Plan' })
  await page.ask('wiki:writeBody', { wiki, relPath, body: '# The plan' })
  // The names on disk are in lower case: "Work" becomes the folder `work`, and "Plan" becomes
  // `wiki/plan.md`. The title keeps its capital.
  expect(await page.ask('wiki:list')).toMatchObject([
    { wiki: 'work', relPath: 'wiki/plan.md', title: 'Plan' },
  ])
  expect(await page.ask('wiki:read', { wiki, relPath })).toEqual({
    content: readData('wiki/work/wiki/plan.md'),
  })
  await page.ask('wiki:delete', { wiki, relPath })
  // Deleting the only page leaves the wiki itself in place.
  expect([await page.ask('wiki:list'), await page.ask('wiki:wikis')]).toEqual([[], ['work']])
  // The text "x" names neither a wiki nor a path, so the request fails at the check for `.md`.
  await expect(page.ask('wiki:read', 'x')).rejects.toThrow('Only .md pages can be accessed')
})

test('only the page that adds a document is told about the progress', async () => {
  const [asking, other] = [openPage(), openPage()]
  // The model answers with JSON inside a text, and the title and tags of the new page come from
  // there.
  const content = '{"title": "Seats", "tags": ["office"]}'
  answer('POST /v1/deepseek/chat/completions', { body: { choices: [{ message: { content } }] } })

  const source = { kind: 'text', text: 'Forty seats' }
  expect(await asking.ask('wiki:ingest', { source, wiki: 'default' })).toMatchObject({ title: 'Seats' })
  const phases = ['extracting', 'distilling', 'writing']
  expect(asking.received).toEqual(phases.map((phase) => ['wiki:ingest-progress', phase]))
  // The second page is open the whole time, so an empty list shows that progress isn't sent to
  // every page.
  expect(other.received).toEqual([])
  expect(await other.ask('wiki:list')).toMatchObject([{ title: 'Seats', via: 'pasted', tags: ['office'] }])
  // Without a source there is no kind to choose by, and the request is refused.
  await expect(asking.ask('wiki:ingest', { wiki: 'default' })).rejects.toThrow('Unknown ingest source.')
})
