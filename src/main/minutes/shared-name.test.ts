// Meetings of several days whose folders have the same name, and what the user corrects on their pages in Knowledge.

import { existsSync, rmSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { useLocalPrograms } from '../../testing/local-programs.ts'
import { readData, storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { changeSession, folderForId } from '../meetings/meeting-folders.ts'
import { deleteMeeting, setMeetingTitle } from '../meetings/meeting-store.ts'
import { makeRoomForPage } from '../meetings/snapshot-page.ts'
import { renameSpeaker } from '../meetings/speakers/rename-speaker.ts'
import { searchWikiPages } from '../search/wiki-search.ts'
import { backfillSnapshotSummaries, mirrorSummaryToSnapshot } from './afterwards/snapshot-mirror.ts'
import { setMeetingSummary } from './summary-edit.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop()

/**
 * Both ids end in the same folder name and differ in the day alone. A page named after the folder
 * is therefore the same file for the two of them, PAGE, while OLD_PAGE has the day in front and
 * can belong to one meeting.
 */
const OLD = '2026-12-01/09-00-00_standup'
const NEW = '2026-12-02/09-00-00_standup'
const PAGE = 'wiki/work/raw/meetings/09-00-00_standup.md'
const OLD_PAGE = 'wiki/work/raw/meetings/2026-12-01_09-00-00_standup.md'

const startOf = (id: string) => `${id.slice(0, 10)}T09:00:00.000Z`
/**
 * With the same text, the pages of the two meetings differ in nothing but `started_at`, so that
 * line is what shows whose page it is.
 */
const pageOf = (id: string, text: string) =>
  `---\ntitle: "Standup"\nstarted_at: "${startOf(id)}"\n---\n\n# Standup\n\n${text}\n\n## Transcript\n\nHi\n`

function hold(id: string, summary: string): void {
  const files = { 'finalize.json': { summary }, 'transcript.md': `## mic  _(00:01 – 00:02)_\n\n${summary}\n` }
  storeMeeting(id, { title: 'Standup', wiki: 'work', started_at: startOf(id) }, files)
}

// One word tells the summaries apart: "late" on a page comes from OLD, "early" from NEW.
beforeEach(() => {
  hold(OLD, 'Tom was late.')
  hold(NEW, 'Tom was early.')
})

// Each change is made to OLD while the shared path holds a page with the start time of NEW, so not
// a byte of it may change.
test.each<[string, () => unknown]>([
  ['deleted', () => deleteMeeting(OLD)],
  ['renamed', () => setMeetingTitle(OLD, 'Retro')],
  ['corrected', () => setMeetingSummary(OLD, 'Tom was ill.')],
  ['given other speakers', () => renameSpeaker(OLD, 'Tom', 'Tim')],
])('the page of a meeting stays when another one of its name is %s', async (_, change) => {
  const page = pageOf(NEW, 'Mine')
  writeData(PAGE, page)
  await change()
  // Some changes write to the page without waiting for it, as `setMeetingSummary` does. Without
  // this pause the page could be compared before a wrong write has reached it.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(readData(PAGE)).toBe(page)
})

test('meetings that shared a page get one each at the next start, and the user deletes one for good', async () => {
  // The mixed-up state to start from: the page has the start time of NEW, but its block holds the
  // summary of OLD.
  const block =
    '<!-- ombrel:meeting-summary:start -->\n\n## Summary\n\nTom was late.\n\n<!-- ombrel:meeting-summary:end -->'
  writeData(PAGE, pageOf(NEW, block))
  await backfillSnapshotSummaries()
  // The `s` flag lets the dot run across lines, so the match also proves that the transcript's
  // "Hi" is still there below the new summary.
  expect(readData(PAGE)).toMatch(/Tom was early\..*Hi/s)
  expect(readData(PAGE)).not.toContain('late')
  expect(readData(OLD_PAGE)).toMatch(/started_at: "2026-12-01.*## Summary\n\nTom was late\./s)
  // With a page each, deleting OLD takes the dated page along and leaves the shared path to NEW.
  await deleteMeeting(OLD)
  expect([existsSync(dataPath(OLD_PAGE)), existsSync(dataPath(PAGE))]).toEqual([false, true])
})

test('a meeting without minutes does not keep the summary of another one on its page', async () => {
  writeData(PAGE, pageOf(NEW, ''))
  await mirrorSummaryToSnapshot(NEW, { summary: 'Tom was late.' })
  // From here the folder of NEW has no summary, while its page still shows one. The next start
  // must bring the page back to exactly what it was before the copy.
  rmSync(dataPath('data/note-taking', NEW, 'page-summary.md'))
  rmSync(dataPath('data/note-taking', NEW, 'finalize.json'))
  await backfillSnapshotSummaries()
  expect(readData(PAGE)).toBe(pageOf(NEW, ''))
  expect(readData(OLD_PAGE)).toContain('late')
})

test('an older page makes room before the local service writes over it', async () => {
  // This time the older meeting holds the shared path. Its page has to move to the dated name with
  // its text, and a later change of title must find it there.
  writeData(PAGE, pageOf(OLD, 'By hand'))
  makeRoomForPage(NEW)
  expect(existsSync(dataPath(PAGE))).toBe(false)
  expect(readData(OLD_PAGE)).toContain('By hand')
  await setMeetingTitle(OLD, 'Retro')
  expect(readData(OLD_PAGE)).toContain('# Retro')

  // As after a crash in between.
  changeSession(folderForId(OLD), { has_dated_page: undefined })
  // The session of OLD no longer notes its dated page, and the shared path belongs to NEW. The
  // start must still find the text written by hand and not put a fresh page over it.
  writeData(PAGE, pageOf(NEW, ''))
  await backfillSnapshotSummaries()
  expect(readData(OLD_PAGE)).toContain('By hand')
})

// The correction stands on the page alone: the stored minutes still say "Tom was early." Each case
// brings in text without "by 2 hours", and in the last one the new paragraph has to join the
// corrected one.
test.each<[string, () => unknown, shown: RegExp]>([
  ['the next start', () => backfillSnapshotSummaries(), /Tom was early, by 2 hours\./],
  ['better minutes', () => mirrorSummaryToSnapshot(NEW, { summary: 'Polished.' }), /by 2 hours\./],
  ['another name', () => renameSpeaker(NEW, 'Tom', 'Tim'), /Tim was early, by 2 hours\./],
  [
    'an edit of the summary',
    () => setMeetingSummary(NEW, 'Tom was early.\n\nAnn too.'),
    /Tom was early, by 2 hours\.\n\nAnn too\./,
  ],
])('what the user has corrected on the page outlives %s', async (_, change, shown) => {
  writeData(PAGE, pageOf(NEW, ''))
  await mirrorSummaryToSnapshot(NEW, { summary: 'Tom was early.' })
  writeData(PAGE, readData(PAGE).replace('early.', 'early, by 2 hours.'))
  await change()
  // `setMeetingSummary` returns before its copy to the page is done, so the page is polled until
  // it matches.
  await vi.waitFor(() => expect(readData(PAGE)).toMatch(shown))
  // With `replaces` the new summary must get onto the page in spite of the correction.
  await mirrorSummaryToSnapshot(NEW, { summary: 'New.' }, { replaces: true })
  expect(readData(PAGE)).toContain('New.')
})

test('a meeting is found on its own day, whenever its page was changed', async () => {
  writeData(PAGE, pageOf(OLD, 'Pricing'))
  // The page was written under the real clock, then the date is set to the day after the meeting
  // began. A hit for "yesterday" and none for "today" shows that `started_at` counts. Other timers
  // stay real, so that the search can finish.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-02T12:00:00Z') })
  const found = await Promise.all(
    ['pricing yesterday', 'pricing today'].map((query) => searchWikiPages(query)),
  )
  vi.useRealTimers()
  expect(found.map((hits) => hits.length)).toEqual([1, 0])
})
