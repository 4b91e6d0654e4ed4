/*
 * Checks how entries reach the pages of the journal on a disk of their own, by comparing the
 * stored Markdown. The helpers build the expected page from the day and its fixed opening, and the
 * clock stands still, so the times in the entries are known. Later tests cover the Chinese
 * opening, the choice of a day, and a failed write.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { appendTimelineEvent, ensureJournalPage } from './journal.ts'

useFreshHome()
useBareDesktop()
// Months count from 0, so this is 5 March, 09:07 local time. Faking just `Date` leaves timers
// real.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 5, 9, 7) }))
afterEach(() => void vi.useRealTimers())

const journal = (day: string) => readData(`wiki/default/raw/journal/${day}.md`)
const header = (day: string) =>
  `---\nsource: dictation\ntags: [journal]\n---\n\n# Journal · ${day}\n\nWhat was recorded, dictated and saved on this day.\n\n`

// A blank text is dropped before any page is written, hence ENOENT. The event with its own time
// goes to the page of 4 March, not today's.
test('the first event of a day creates its page, and further ones are added below', () => {
  appendTimelineEvent('🎙', ' \n')
  expect(() => journal('2026-03-05')).toThrow('ENOENT')
  appendTimelineEvent('🎙', ' Weekly sync\nAll fine.\n')
  appendTimelineEvent('📄', 'Late', new Date(2026, 2, 4, 23, 59))
  appendTimelineEvent('📸', 'A snap')
  expect(journal('2026-03-05')).toBe(
    `${header('Mar 5, 2026')}- **09:07** — 🎙 Weekly sync\n  All fine.\n- **09:07** — 📸 A snap\n`,
  )
  expect(journal('2026-03-04')).toBe(`${header('Mar 4, 2026')}- **23:59** — 📄 Late\n`)
})

test('the pages of the journal begin in the language of the interface', () => {
  writeData('desktop-settings.json', '{"uiLanguage":"zh"}')
  appendTimelineEvent('🎙', '周会')
  expect(journal('2026-03-05')).toContain('# 日志 · 2026年3月5日\n\n这一天的会议、听写和存下的内容。\n')
})

test.each([
  ['2026-02-28', '2026-02-28'],
  [undefined, '2026-03-05'],
  ['2026-2-28', '2026-03-05'],
  ['2026-02-31', '2026-03-05'],
  ['../../x', '2026-03-05'],
])('asking for the journal page of %j gives the one of %s', (day, expected) => {
  const place = { wiki: 'default', relPath: `raw/journal/${expected}.md` }
  expect(ensureJournalPage(day)).toEqual(place)
  // A date with a time but no zone is read as local time, so the entry says 08:00 everywhere.
  appendTimelineEvent('📸', 'A snap', new Date(`${expected}T08:00`))
  const page = journal(expected)
  expect(ensureJournalPage(day)).toEqual(place)
  expect(journal(expected)).toBe(page)
  expect(page).toMatch(/this day\.\n\n- \*\*08:00\*\* — 📸 A snap\n$/)
})

test('an event that cannot be written to the journal causes no error', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // A plain file takes the place of the folder, so no page can be created in it. Appending logs
  // this, while asking for the page throws.
  writeData('wiki/default/raw/journal', 'no folder')
  appendTimelineEvent('📸', 'A snap')
  expect(warn).toHaveBeenCalledWith('[journal] append failed:', expect.any(Error))
  expect(() => ensureJournalPage()).toThrow()
  warn.mockRestore()
})
