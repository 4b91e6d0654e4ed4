/*
 * Chooses palette actions on a simulated desktop and checks what reaches the main window or the
 * notifications. Before each test, leftover windows are destroyed and a main window with a loaded
 * page is opened, which `desk` and `main` then hold for the helper `choose` and the tests. The
 * search test works on page files that it writes itself.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Desk } from '../../platform/desk/desk.ts'
import type { TestPage } from '../../platform/desk/seat.ts'
import { useDesktop } from '../../platform/desktop.ts'
import type { PaletteAction } from '../../shared/contract/palette.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { useLocalPrograms } from '../../testing/local-programs.ts'
import { openMainWindow } from '../../testing/main-window.ts'
import { writeData } from '../../testing/stored-meeting.ts'
import { invalidateWikiPage } from '../knowledge/page-list.ts'
import { togglePaletteWindow } from '../windows/palette-window.ts'
import { handlePaletteAction, paletteSearch } from './palette.ts'

useFreshHome()
useLocalPrograms()

let desk: Desk
let main: TestPage

beforeEach(async () => {
  // Before the first test there is no desk yet, hence the `?.` and the empty list.
  for (const window of desk?.windows.all() ?? []) window.destroy()
  const opened = await openMainWindow()
  desk = opened.desk
  main = opened.page
})

/** Opens the palette, chooses an action in it, and returns the events that the main window has got. */
async function choose(action: PaletteAction): Promise<TestPage['received']> {
  togglePaletteWindow()
  const palette = desk.windows.all().find(({ options }) => options.route === 'palette')!
  // The page is opened only while the window is still loading, so that a second call in the same
  // test can use a palette that already has its page.
  if (palette.isLoading()) desk.seat.openPage(palette)
  expect(palette.isFocused()).toBe(true)
  await handlePaletteAction(action)
  expect(palette.isVisible()).toBe(false)
  // Taking the events out of the list leaves it empty, so each call returns only what its own
  // action has sent.
  return main.received.splice(0)
}

test('the chosen page or question opens in the main window', async () => {
  const page = { wiki: 'default', relPath: 'wiki/gates.md' }
  expect(await choose({ kind: 'open', ...page })).toEqual([['palette:openPage', page]])
  expect(await choose({ kind: 'ask', query: 'Who pays?' })).toEqual([['snap:ask', 'Who pays?']])
  expect(await choose({ kind: 'ask', query: '' })).toEqual([['open-chat']])
})

test('the user is told when the clipboard could not be saved', async () => {
  // Blank text and a picture of one byte lead to the reading of the picture, which fails because
  // no helper program is installed. `handlePaletteAction` catches that error and shows its
  // message.
  useDesktop({
    ...desk,
    clipboard: { ...desk.clipboard, read: async () => ({ text: '', image: Buffer.of(1) }) },
  })
  await choose({ kind: 'clipboard' })
  const [notice] = desk.seat.notices()
  expect([notice!.title, notice!.body]).toEqual(['Not saved to Knowledge', 'OmbrelSnapOCR helper not found'])
})

test('the palette finds the eight best pages, and none for a single digit, but for a single Chinese character', async () => {
  // All ten pages contain the word "gate", so the limit of eight has something to cut off.
  for (let number = 0; number < 10; number++) {
    writeData(`wiki/default/wiki/gate-${number}.md`, `# Gate ${number}\n\nIt opens at ${number}.\n`)
  }
  const found = await paletteSearch(' gate 7 ')
  expect(found).toHaveLength(8)
  expect(found[0]).toEqual({
    wiki: 'default',
    relPath: 'wiki/gate-7.md',
    title: 'Gate 7',
    section: 'wiki',
    snippet: expect.stringContaining('opens at 7'),
  })
  expect(await paletteSearch(' 7 ')).toEqual([])
  writeData('wiki/default/wiki/office.md', '# Office\n\n办公室的税另算。\n')
  // The file was written directly and after a search, so the change of this page has to be
  // announced.
  invalidateWikiPage('default', 'wiki/office.md')
  expect(await paletteSearch('税')).toMatchObject([{ title: 'Office' }])
})
