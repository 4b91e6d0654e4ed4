/*
 * Runs `saveClipboard` on a simulated desktop and checks the pages, the journal and the
 * notifications that it leaves in a fresh home folder. The clipboard takes its text from the desk
 * and its picture from the shared variable `image`, both at the time of the call, so a test sets
 * them first and saves then. A shell script in the desk's resources folder plays the program that
 * reads the text in a picture.
 */
import { readdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDesk, type Desk } from '../../platform/desk/desk.ts'
import { useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../testing/local-programs.ts'
import { writeProgram } from '../../testing/mac.ts'
import { readData, storeMeeting } from '../../testing/stored-meeting.ts'
import { createMainWindow, mainPageReady } from '../windows/main-window.ts'
import { saveClipboard } from './save-clipboard.ts'

useFreshHome()
useLocalPrograms()

let desk: Desk
let image: Uint8Array | null

beforeEach(async () => {
  image = null
  desk = createDesk({ resourcesFolder: join(homedir(), 'resources') })
  // The test desktop has no clipboard for pictures, since only a real browser could provide one.
  const read = async () => ({ text: await desk.clipboard.readText(), image })
  useDesktop({ ...desk, clipboard: { ...desk.clipboard, read } })
})

// Done after each test, so that the test with the fake clock can't pass it on to the others, even
// if it fails.
afterEach(() => void vi.useRealTimers())

/**
 * The script fails at once if the picture file is missing or empty, so a successful save also
 * shows that the picture was written before the reader started.
 */
const installTextReader = (script: string) =>
  writeProgram(join(homedir(), 'resources/OmbrelSnapOCR'), `test -s "$1" || exit 1\n${script}`)
/**
 * Lists files and folders with their paths below `raw/doc`, sorted so that the order on the disk
 * doesn't matter.
 */
const saved = (wiki = 'default') => {
  const folder = join(homedir(), '.ombrel/wiki', wiki, 'raw/doc')
  return readdirSync(folder, { recursive: true }).map(String).sort()
}
const notices = () => desk.seat.notices().map(({ title, body }) => `${title}: ${body}`)
const picturesLeft = () => readdirSync(join(homedir(), '.ombrel/data/snaps'))

test('a copied text becomes a page and a line in the journal, even if a picture was copied with it', async () => {
  image = Buffer.from('a picture')
  await desk.clipboard.writeText('\n  Offer for the harbour\n\nForty boats from May on.')
  await saveClipboard()
  expect(saved()).toEqual(['offer-for-the-harbour.md'])
  const page = readData('wiki/default/raw/doc/offer-for-the-harbour.md')
  expect(page).toContain('Forty boats from May on.')
  expect(page).toContain('via: clipboard')
  expect(notices()).toEqual(['Saved to Knowledge: Offer for the harbour'])
  // The main window is created only after the save, since the notification sends its event at the
  // click and not before.
  createMainWindow()
  const main = desk.windows.all()[0]!
  const shown = desk.seat.openPage(main)
  mainPageReady(main)
  desk.seat.notices()[0]!.click()
  const place = { wiki: 'default', relPath: 'raw/doc/offer-for-the-harbour.md' }
  expect(shown.received).toEqual([['palette:openPage', place]])
  const [journal] = readdirSync(join(homedir(), '.ombrel/wiki/default/raw/journal'))
  expect(readData(`wiki/default/raw/journal/${journal}`)).toContain('📸 Offer for the harbour')
})

test('a copied picture is saved with the text in it, unless there is hardly any text', async () => {
  image = Buffer.from('a picture')
  // Without the space these are seven characters, one fewer than the least that counts as text.
  // The "s" in the next script makes it eight, which is just enough.
  installTextReader('echo "Kes trel"')
  await saveClipboard()
  expect(notices()).toEqual(['Ombrel: No readable text in that screenshot — nothing saved.'])

  installTextReader('echo "Kes trels"')
  await saveClipboard()
  expect(saved()).toEqual(['assets', 'assets/kes-trels.png', 'kes-trels.md'])
  expect(readData('wiki/default/raw/doc/kes-trels.md')).toContain('via: snap')
  expect(picturesLeft()).toEqual([])

  // The temporary file has to go even when reading fails, so the folder is checked again after the
  // error.
  installTextReader('exit 3')
  await expect(saveClipboard()).rejects.toThrow('could not be read')
  expect(picturesLeft()).toEqual([])
})

test('the title from a long first line never ends in half an emoji', async () => {
  // Eleven times "Sail " is 55 characters, and "away" makes 59. Each boat takes two UTF-16 units,
  // so a plain cut at 60 would keep the first half of the first boat.
  await desk.clipboard.writeText(`${'Sail '.repeat(11)}away🚤🚤`)
  await saveClipboard()
  expect(notices()).toEqual([`Saved to Knowledge: ${'Sail '.repeat(11)}away`])
})

test('a copied text that is saved several times becomes only one page', async () => {
  // Only the date is faked, since the save would hang if it waited for a timer that never fires.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() })
  await desk.clipboard.writeText('Berth 7 is free')
  // Not awaited yet, so the second save starts while this one may still be running. It must be
  // refused just like the third, which starts after the first has finished.
  const first = saveClipboard()
  vi.setSystemTime(Date.now() + 5000)
  const refusal = 'This looks identical to “Berth 7 is free” already in Knowledge — not added.'
  await expect(saveClipboard()).rejects.toThrow(refusal)
  await first
  await expect(saveClipboard()).rejects.toThrow(refusal)
  // This text is the end of the first one, but only an identical text is refused, so it gets its
  // own page.
  await desk.clipboard.writeText('7 is free')
  await saveClipboard()
  expect(saved()).toEqual(['7-is-free.md', 'berth-7-is-free.md'])
})

test('the user is told when the clipboard is empty', async () => {
  await saveClipboard()
  expect(notices()).toEqual(['Ombrel: Clipboard is empty — nothing to save.'])
})

test('a text that is saved during a meeting goes to the wiki of the meeting', async () => {
  // The stored meeting and the session that the local service reports below share their id, and
  // through it the wiki is found.
  storeMeeting('2026-09-16/10-00-00_sync', { wiki: 'harbour', status: 'recording' })
  const session = { session_id: '2026-09-16/10-00-00_sync' }
  answer('GET /v1/note-taker/audio/active', { body: { sessions: [session] } })
  await desk.clipboard.writeText('Berth 7 is free')
  await saveClipboard()
  expect(saved('harbour')).toEqual(['berth-7-is-free.md'])
})
