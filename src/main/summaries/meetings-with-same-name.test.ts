// Meetings on different days whose folders have the same name, so that their Knowledge pages could get mixed up. Also
// what the user corrects on these pages.

import { existsSync, rmSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { useLocalPrograms } from '../../testing/local-programs.ts'
import { readData, storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { changeSession, folderForId } from '../meetings/meeting-folders.ts'
import { makeRoomForPage } from '../meetings/meeting-page.ts'
import { deleteMeeting, setMeetingTitle } from '../meetings/meeting-store.ts'
import { renameSpeaker } from '../meetings/rename-speaker.ts'
import { searchWikiPages } from '../search/wiki-search.ts'
import { copyMissingSummaries, copySummaryToPage } from './afterwards/summary-on-page.ts'
import { setMeetingSummary } from './summary-edit.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop()

const OLD = '2026-12-01/09-00-00_standup'
const NEW = '2026-12-02/09-00-00_standup'
/**
 * Both ids end in `09-00-00_standup`, so this undated path fits either meeting. The tests tell
 * whose page lies there by its `started_at`. The path below has the day in front and fits only the
 * older meeting.
 */
const PAGE = 'wiki/work/raw/meetings/09-00-00_standup.md'
const OLD_PAGE = 'wiki/work/raw/meetings/2026-12-01_09-00-00_standup.md'

const startOf = (id: string) => `${id.slice(0, 10)}T09:00:00.000Z`
/**
 * The transcript here is just "Hi", unlike the one that `addMeeting` stores, so finding "Hi" later
 * shows that the page's own text was kept.
 */
const pageOf = (id: string, text: string) =>
  `---\ntitle: "Standup"\nstarted_at: "${startOf(id)}"\n---\n\n# Standup\n\n${text}\n\n## Transcript\n\nHi\n`

function addMeeting(id: string, summary: string): void {
  const files = { 'finalize.json': { summary }, 'transcript.md': `## mic  _(00:01 – 00:02)_\n\n${summary}\n` }
  storeMeeting(id, { title: 'Standup', wiki: 'work', started_at: startOf(id) }, files)
}

// The summaries differ in one word: "late" on a page points to the older meeting, "early" to the
// newer one.
beforeEach(() => {
  addMeeting(OLD, 'Tom was late.')
  addMeeting(NEW, 'Tom was early.')
})

// The changes are functions because this table is built when the file loads, before `beforeEach`
// has stored the meetings they act on.
test.each<[string, () => unknown]>([
  ['deleted', () => deleteMeeting(OLD)],
  ['renamed', () => setMeetingTitle(OLD, 'Retro')],
  ['corrected', () => setMeetingSummary(OLD, 'Tom was ill.')],
  ['given other speakers', () => renameSpeaker(OLD, 'Tom', 'Tim')],
])(
  'the page of a meeting doesn’t change when another meeting with the same name is %s',
  async (_, change) => {
    const page = pageOf(NEW, 'Mine')
    writeData(PAGE, page)
    await change()
    // A change may still be writing pages when its promise resolves. Without this pause, a late
    // write to the wrong page could go unnoticed.
    await new Promise((resolve) => setTimeout(resolve, 20))
    expect(readData(PAGE)).toBe(page)
  },
)

test('meetings that shared a page get one each at the next start, and a deleted one doesn’t come back', async () => {
  const block =
    '<!-- ombrel:meeting-summary:start -->\n\n## Summary\n\nTom was late.\n\n<!-- ombrel:meeting-summary:end -->'
  // The mixed-up state: the page carries the start time of the newer meeting but the summary of
  // the older one.
  writeData(PAGE, pageOf(NEW, block))
  await copyMissingSummaries()
  expect(readData(PAGE)).toMatch(/Tom was early\..*Hi/s)
  expect(readData(PAGE)).not.toContain('late')
  expect(readData(OLD_PAGE)).toMatch(/started_at: "2026-12-01.*## Summary\n\nTom was late\./s)
  await deleteMeeting(OLD)
  expect([existsSync(dataPath(OLD_PAGE)), existsSync(dataPath(PAGE))]).toEqual([false, true])
})

test('a meeting without a summary doesn’t keep that of another meeting on its page', async () => {
  writeData(PAGE, pageOf(NEW, ''))
  // This is word for word the summary of the older meeting. With the two files below gone, the
  // newer meeting has no summary of its own to put in its place, so the block has to disappear
  // entirely.
  await copySummaryToPage(NEW, { summary: 'Tom was late.' })
  rmSync(dataPath('data/note-taking', NEW, 'page-summary.md'))
  rmSync(dataPath('data/note-taking', NEW, 'finalize.json'))
  await copyMissingSummaries()
  expect(readData(PAGE)).toBe(pageOf(NEW, ''))
  expect(readData(OLD_PAGE)).toContain('late')
})

test('an older page is moved before the local service writes over it', async () => {
  writeData(PAGE, pageOf(OLD, 'By hand'))
  makeRoomForPage(NEW)
  expect(existsSync(dataPath(PAGE))).toBe(false)
  expect(readData(OLD_PAGE)).toContain('By hand')
  await setMeetingTitle(OLD, 'Retro')
  expect(readData(OLD_PAGE)).toContain('# Retro')

  // The same state as after a crash between the two steps.
  changeSession(folderForId(OLD), { has_dated_page: undefined })
  writeData(PAGE, pageOf(NEW, ''))
  await copyMissingSummaries()
  expect(readData(OLD_PAGE)).toContain('By hand')
})

test.each<[string, () => unknown, shown: RegExp]>([
  ['the next start', () => copyMissingSummaries(), /Tom was early, by 2 hours\./],
  ['a better summary', () => copySummaryToPage(NEW, { summary: 'Polished.' }), /by 2 hours\./],
  ['a renamed speaker', () => renameSpeaker(NEW, 'Tom', 'Tim'), /Tim was early, by 2 hours\./],
  [
    'an edit of the summary',
    () => setMeetingSummary(NEW, 'Tom was early.\n\nAnn too.'),
    /Tom was early, by 2 hours\.\n\nAnn too\./,
  ],
])('what the user has corrected on the page stays after %s', async (_, change, shown) => {
  writeData(PAGE, pageOf(NEW, ''))
  await copySummaryToPage(NEW, { summary: 'Tom was early.' })
  // The correction is made in the page's file alone, so the stored summary still says "Tom was
  // early." and knows nothing of the 2 hours.
  writeData(PAGE, readData(PAGE).replace('early.', 'early, by 2 hours.'))
  await change()
  await vi.waitFor(() => expect(readData(PAGE)).toMatch(shown))
  // With `replaces`, the new text does take the place of the user's correction.
  await copySummaryToPage(NEW, { summary: 'New.' }, { replaces: true })
  expect(readData(PAGE)).toContain('New.')
})

test('a search by day finds the meeting of that day first, whenever its page was changed', async () => {
  writeData(PAGE, pageOf(NEW, 'Pricing'))
  // The older meeting's page is written last, so sorting by time of change would put it first for
  // "today" as well.
  writeData(OLD_PAGE, pageOf(OLD, 'Pricing'))
  // Only `Date` is faked, so real timers keep running during the search. Noon on 2 December makes
  // "yesterday" the day of the older meeting.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-02T12:00:00Z') })
  const found = await Promise.all(
    ['pricing yesterday', 'pricing today'].map((query) => searchWikiPages(query)),
  )
  // The real clock returns before the check, so that a failed check can't leave later tests with
  // the faked date.
  vi.useRealTimers()
  expect(found.map(([first]) => `wiki/work/${first?.relPath}`)).toEqual([OLD_PAGE, PAGE])
})
