/*
 * Follows summaries that a user edits or the phone brings in, from finalize.json to the wiki pages
 * that get a copy. Files are laid out first, then the function is called and the files are read
 * back. Filing and copying may go on after the call has returned, so their results are polled with
 * vi.waitFor.
 */
import { expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { IN_HOUSE, saying } from '../../testing/models.ts'
import { readData, storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { getMeeting } from '../meetings/meeting-store.ts'
import { summaryStyleBlock } from '../memory/learning/summary-lessons.ts'
import { copyMissingSummaries } from './afterwards/summary-on-page.ts'
import { markSummaryPending, readPending } from './pending.ts'
import { adoptImportedSummary } from './store-result.ts'
import { setMeetingSummary } from './summary-edit.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop()

const ID = '2026-12-02/10-00-00_sync'
const SNAPSHOT = 'wiki/work/raw/meetings/10-00-00_sync.md'
const stored = () => JSON.parse(readData(`data/note-taking/${ID}/finalize.json`))

test('an edited summary keeps its lists and its source, and is copied to the meeting’s page', async () => {
  const own = { summary: 'What was said', action_items: ['Call Tom'] }
  // The text and the tasks lie in meeting_summary.json, while finalize.json has only a handoff.
  // The edit must carry the tasks over but drop the handoff.
  storeMeeting(
    ID,
    { wiki: 'work' },
    { 'meeting_summary.json': own, 'finalize.json': { handoff: { next: 'Go' } } },
  )
  writeData(SNAPSHOT, '# Sync\n')

  await setMeetingSummary(ID, ' What was said\n')
  await setMeetingSummary(ID, 'What was meant [@01:00]')
  expect(stored()).toMatchObject({
    summary: 'What was meant [@01:00]',
    actionItems: ['Call Tom'],
    source: 'claude',
    userEdited: true,
  })
  // toMatchObject passes over extra fields, so the missing handoff needs a check of its own.
  expect(stored()).not.toHaveProperty('handoff')
  expect(await getMeeting(ID)).toMatchObject({ summary: 'What was meant [@01:00]', finalizeSource: 'claude' })
  await vi.waitFor(() => expect(readData(SNAPSHOT)).toContain('What was meant\n'))
})

test('the next summaries are written in the way that an edit of the user shows', async () => {
  const summary = 'Maya and Tom talked for a long time about the pilot, and agreed to start it in May.'
  storeMeeting(ID, {}, { 'finalize.json': { summary } })
  answer(IN_HOUSE, saying({ preference: { name: 'short', rule: 'Keep it short.' } }))
  await setMeetingSummary(ID, summary)
  await setMeetingSummary(ID, 'Maya and Tom agreed to start the pilot in May.')
  await vi.waitFor(async () => expect(await summaryStyleBlock()).toContain('- Keep it short.'))
  // The first save repeats the stored text and only the second changes it, so the two together may
  // cost just one request.
  expect(requests.filter(({ route }) => route === IN_HOUSE)).toHaveLength(1)
})

test('the summary of a deleted meeting can’t be edited', async () => {
  // Nothing is stored under this ID here, which is how a deleted meeting looks.
  await expect(setMeetingSummary(ID, 'Words')).rejects.toThrow('Meeting not found')
})

test('a summary from the phone is kept word for word, and what it teaches is filed', async () => {
  const brought = { summary: 'From the phone', remember: ['Tom leads'], actionItems: [7, 'Call'] }
  storeMeeting(ID, { mode: 'ios', participants: ['Tom Berg'] }, { 'finalize.json': brought })
  markSummaryPending(ID)
  expect(await adoptImportedSummary(ID)).toBe(true)
  // The import reads the file without rewriting it, so even the 7 among the tasks stays.
  expect({ stored: stored(), pending: readPending() }).toEqual({ stored: brought, pending: {} })
  await vi.waitFor(() => expect(readData('wiki/default/wiki/people/tom-berg.md')).toContain('From the phone'))
})

// In order: no file, a blank text, a text whose tooShort mark outweighs it, and JSON that is cut
// off.
test.each([undefined, { summary: ' ' }, { summary: 'A', tooShort: true }, '{"summary":"A'])(
  'this file from the phone holds no summary: %o',
  async (file) => {
    storeMeeting(ID, { mode: 'ios' }, file === undefined ? {} : { 'finalize.json': file })
    expect(await adoptImportedSummary(ID)).toBe(false)
  },
)

test('pages of meetings that lack their summary get it', async () => {
  const addMeeting = (name: string, session: object, file: object) => {
    storeMeeting(`2026-12-02/${name}`, { wiki: 'work', ...session }, { 'finalize.json': file })
    writeData(`wiki/work/raw/meetings/${name}.md`, `# ${name}\n`)
  }
  // Only this meeting counts: the next has no text, the third is still recording and the last has
  // no page.
  addMeeting('done', {}, { summary: 'All agreed', followUps: ['Meet again [@02:00]'] })
  addMeeting('short', {}, { summary: '', tooShort: true })
  addMeeting('running', { status: 'recording', ended_at: undefined }, { summary: 'Too early' })
  storeMeeting('2026-12-02/unwritten', { wiki: 'work' }, { 'finalize.json': { summary: 'No page' } })

  // The second pass starts after the first has ended and returns 0, so a page that has its summary
  // isn't counted again.
  expect([await copyMissingSummaries(), await copyMissingSummaries()]).toEqual([1, 0])
  expect(readData('wiki/work/raw/meetings/done.md')).toMatch(/All agreed.*- Meet again\n/s)
  expect(readData('wiki/work/raw/meetings/running.md')).toBe('# running\n')
})
