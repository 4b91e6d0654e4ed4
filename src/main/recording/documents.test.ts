import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../testing/local-programs.ts'
import { storeMeeting } from '../../testing/stored-meeting.ts'
import { dropDocs } from './document-index.ts'
import { searchSessionDocs } from './document-search.ts'
import { attachDocs } from './documents.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop()

const id = '2026-10-02/10-00-00_pilot'
const folder = () => join(homedir(), '.ombrel/data/note-taking', id)
const file = (name: string, content: string) => {
  const path = join(homedir(), name)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
  return path
}
const convertedTo = (markdown: string) => ({
  body: { result: { content: [{ type: 'text', text: JSON.stringify({ markdown }) }] } },
})

test('documents are copied into the meeting, and one file there has the text of all of them', async () => {
  storeMeeting(id)
  answer('POST /mcp', ({ body }) =>
    body.includes('offer.pdf')
      ? convertedTo('# Offer\n\n40 seats')
      : { body: { error: { message: 'no such skill' } } },
  )

  const attaching = attachDocs(id, [
    file('long.md', 'x'.repeat(9000)),
    join(homedir(), 'gone.txt'),
    '/dev/zero',
    file('offer.pdf', '%PDF'),
    file('plan.pptx', 'PK'),
    file('old/long.md', 'y'),
  ])
  await expect(attaching).rejects.toThrow(
    /^Couldn't add “gone.txt”, “zero” to this meeting.* Couldn't read “plan.pptx” —/,
  )

  expect(readFileSync(join(folder(), 'context.md'), 'utf8')).toBe(
    `# Provided documents\n\n## long.md\n\n${'x'.repeat(9000)}\n\n## offer.pdf\n\n# Offer\n\n40 seats\n\n## plan.pptx\n\n_(binary document attached for reference)_\n\n## long-2.md\n\ny\n`,
  )
  expect(readFileSync(join(folder(), 'context/plan.pptx'), 'utf8')).toBe('PK')
})

const LONG = `${'会'.repeat(84)}.md`
test.each([
  ['have the same name, which can’t get any longer', LONG, LONG],
  ['differ only in capitals, as on the disk of a Mac', 'Agenda.md', 'agenda.md'],
  ['differ only in how an accent is stored', 'Résumé.md', 'Résumé.md'.normalize('NFD')],
])('two documents are both kept when their names %s', async (_, one, other) => {
  storeMeeting(id)
  await attachDocs(id, [file(`a/${one}`, 'x'), file(`b/${other}`, 'y')])
  const names = readdirSync(join(folder(), 'context')).map((name) => name.normalize('NFC').toLowerCase())
  expect(new Set(names).size).toBe(2)
})

test('a question finds the passages that answer it, even when the documents must be read again', async () => {
  storeMeeting(id)
  expect(await searchSessionDocs(id, 'price')).toEqual([])
  dropDocs()

  const pages = Array.from({ length: 5 }, (_, page) => `# Page ${page}\n\nThe price of room ${page} is open.`)
  await attachDocs(id, [file('rooms.md', pages.join('\n')), file('menu.txt', 'Soup and bread. 价格是四十元')])
  const [best, ...others] = await searchSessionDocs(id, 'What is the price of room 3?')
  expect(best).toEqual({ doc: 'rooms.md', text: 'The price of room 3 is open.', score: 1 / 61 })
  expect(others).toHaveLength(2)

  dropDocs()
  writeFileSync(join(folder(), 'context/.DS_Store'), 'soup')
  expect(await searchSessionDocs(id, 'soup')).toMatchObject([{ doc: 'menu.txt' }])
  expect(await searchSessionDocs(id, '价格')).toMatchObject([{ doc: 'menu.txt' }])
  expect(await searchSessionDocs(id, 'weather')).toEqual([])
})

test('a question does not wait for a document that takes minutes to read', async () => {
  storeMeeting(id)
  let finish = () => {}
  answer('POST /mcp', () => new Promise((resolve) => (finish = () => resolve(convertedTo('Forty seats')))))
  const attached = attachDocs(id, [file('slow.pdf', '%PDF'), file('quick.txt', 'Ten seats')])
  await vi.waitFor(() => expect(readFileSync(join(folder(), 'context.md'), 'utf8')).toContain('Ten seats'))
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const found = searchSessionDocs(id, 'seats')
  await vi.advanceTimersByTimeAsync(3000)
  vi.useRealTimers()
  expect(await found).toMatchObject([{ doc: 'quick.txt' }])
  finish()
  await attached
  expect(await searchSessionDocs(id, 'forty seats')).toMatchObject([
    { doc: 'slow.pdf' },
    { doc: 'quick.txt' },
  ])
})
