/*
 * Runs a whole ingest through the registered requests, with a simulated desktop and a prepared
 * reply of the language model. It checks who hears the progress, what is stored, and that a
 * request without a source is refused.
 */
import { expect, test } from 'vitest'
import { createDesk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { registerRequests } from './register.ts'

useFreshHome()
useLocalPrograms()

test('only the page that adds a document hears how far it is', async () => {
  const desk = createDesk()
  useDesktop(desk)
  registerRequests()
  const openPage = () =>
    desk.seat.openPage(desk.windows.create({ route: '', width: 800, height: 600, show: true }))
  // Two pages are needed to show that progress goes to the asking page and isn't broadcast.
  const [asking, other] = [openPage(), openPage()]
  const content = '{"title": "Seats", "tags": ["office"]}'
  // The title and the tags expected below come from this reply, not from the pasted text.
  answer('POST /v1/deepseek/chat/completions', { body: { choices: [{ message: { content } }] } })

  const source = { kind: 'text', text: 'Forty seats' }
  expect(await asking.ask('wiki:ingest', { source, wiki: 'default' })).toMatchObject({ title: 'Seats' })
  const phases = ['extracting', 'distilling', 'writing']
  // The comparison is exact, so a repeated, missing or reordered phase fails the test.
  expect(asking.received).toEqual(phases.map((phase) => ['wiki:ingest-progress', phase]))
  expect(other.received).toEqual([])
  expect(await other.ask('wiki:list')).toMatchObject([{ title: 'Seats', via: 'pasted', tags: ['office'] }])
  await expect(asking.ask('wiki:ingest', { wiki: 'default' })).rejects.toThrow('Unknown ingest source.')
})
