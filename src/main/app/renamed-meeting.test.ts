import { expect, test, vi } from 'vitest'
import { itemKey } from '../../shared/meetings/action-key.ts'
import { aboutFromSource } from '../../shared/memory-source.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { useLocalPrograms } from '../../testing/local-programs.ts'
import { readData, storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { getMeeting, setMeetingTitle } from '../meetings/meeting-store.ts'
import { loadMemories } from '../memory/memories.ts'
import { fileSummary } from '../summaries/afterwards/filing.ts'
import { parseSummaryReply } from '../summaries/model/reply.ts'
import { addActionTodo } from '../tasks/action-items.ts'
import { listTodos } from '../tasks/todos.ts'
import { connectRooms } from './connect-rooms.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop({ windows: { all: () => [] } })
connectRooms()

const ID = '2026-03-02/09-00-00_sync'
/**
 * Has the same title, day and participant as the first meeting but is never renamed, so a plain
 * search and replace of "Sync" would be caught.
 */
const OTHER = '2026-03-02/11-00-00_sync'

test('a renamed meeting has its new title wherever the old one was written down', async () => {
  const summary = { summary: 'All fine.', actionItems: ['Call Tom'] }
  const entities = [{ name: 'Harbor', kind: 'project' }]
  for (const [id, hour] of [
    [ID, 9],
    [OTHER, 11],
  ] as const) {
    // Built from local time, so that the meeting falls on 2 March in every time zone. Months count
    // from 0, so 2 is March.
    const started_at = new Date(2026, 2, 2, hour).toISOString()
    storeMeeting(id, { title: 'Sync', participants: ['Ana'], started_at }, { 'finalize.json': summary })
    // The hour is the only thing that tells the entries of the two meetings apart: "Fine at 9."
    // must change its title, "Fine at 11." must not.
    const filed = { ...summary, summary: `Fine at ${hour}.`, entities, remember: [`Ana sails at ${hour}`] }
    await fileSummary((await getMeeting(id))!, '', parseSummaryReply(filed)!)
  }
  await addActionTodo(ID, itemKey('Call Tom'))
  // Each meeting gives one memory, and both must be stored before the rename, or there would be no
  // old title to replace.
  await vi.waitFor(async () => expect(await loadMemories()).toHaveLength(2))

  await setMeetingTitle(ID, 'Pilot')
  await vi.waitFor(() => {
    const page = readData('wiki/default/wiki/people/ana.md')
    expect(page).toContain('- 2026-03-02 — Pilot: Fine at 9.\n- 2026-03-02 — Sync: Fine at 11.')
  })
  expect(readData('wiki/.project-candidates.json')).toContain('Pilot: Fine at 9.')
  const journal = readData('wiki/default/raw/journal/2026-03-02.md')
  expect(journal.match(/🎙 .*/g)).toEqual(['🎙 Pilot — Fine at 9.', '🎙 Sync — Fine at 11.'])
  expect(listTodos()).toMatchObject([{ text: 'Call Tom', origin: 'Pilot' }])
  await vi.waitFor(async () => {
    const origins = (await loadMemories()).map(({ body, source = '' }) => [body, aboutFromSource(source)])
    expect(Object.fromEntries(origins)).toMatchObject({
      'Ana sails at 9': 'from the meeting "Pilot"',
      'Ana sails at 11': 'from the meeting "Sync"',
    })
  })
})

test('links to the page of a renamed meeting lead there, unless another page has the old title, too', async () => {
  const started_at = new Date(2026, 2, 3, 9).toISOString()
  const pages = ['2026-03-03/09-00-00_demo', '2026-03-03/10-00-00_talk', '2026-03-03/11-00-00_talk']
  for (const [at, id] of pages.entries()) {
    // Only the first page is called "Demo"; the other two share the title "Talk".
    const title = at ? 'Talk' : 'Demo'
    storeMeeting(id, { title, wiki: 'default', started_at })
    // `slice(11)` cuts off the date and the slash: `2026-03-03/09-00-00_demo` becomes
    // `09-00-00_demo`.
    writeData(`wiki/default/raw/meetings/${id.slice(11)}.md`, `# ${title}\n`)
  }
  writeData('wiki/default/wiki/people/bo.md', '# Bo\n\n## Current\n\n- Leads [[Demo]]\n- Sails [[Talk]]\n')
  await setMeetingTitle(pages[0]!, 'Launch')
  await setMeetingTitle(pages[1]!, 'Chat')
  // "Demo" belonged to one page, so its link follows to "Launch". One of the two "Talk" pages
  // still has that title, so the link keeps leading to a page that exists.
  await vi.waitFor(() => {
    expect(readData('wiki/default/wiki/people/bo.md')).toContain('- Leads [[Launch]]\n- Sails [[Talk]]\n')
  })
})
