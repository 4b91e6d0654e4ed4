/*
 * Takes screenshots with a shell script in place of the real selection, and follows each picture
 * from the snaps folder to the clipboard, the chat or its deletion. Before each test the loaded
 * modules are dropped, a new desk is given to the newly loaded desktop module, and `snap.ts` is
 * loaded after that. Modules that share state with it, such as those of the windows, are therefore
 * imported inside the tests, where they are the same instances that `snap.ts` uses.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { createDesk, type Desk } from '../../platform/desk/desk.ts'
import type { OpenDialog } from '../../platform/desk/dialogs.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { useMac, writeProgram } from '../../testing/mac.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { ASSIST_EXECUTABLE } from '../foundation/system/permissions.ts'
import { sweepOldPictures } from './pictures-folder.ts'

useFreshHome()
useMac()

const PNG = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR42mNk+A8AAQUBAScY42YAAAAASUVORK5CYII='
const folder = () => dataPath('data', 'snaps')
/**
 * The folder doesn't exist before the first picture, which counts as no pictures.
 */
const pictures = () => (existsSync(folder()) ? readdirSync(folder()) : [])

let desk: Desk
let snap: typeof import('./snap.ts')

beforeEach(async () => {
  // The module remembers the screenshot that waits for the user, so each test needs a new one.
  vi.resetModules()
  desk = createDesk()
  // After the reset, a desktop module imported at the top of the file would be a different
  // instance from the one that `snap.ts` loads, and the desk set there would have no effect on it.
  const { useDesktop } = await import('../../platform/desktop.ts')
  useDesktop(desk)
  snap = await import('./snap.ts')
  // The script gets the path for the picture as its second argument. It also adds a line to a file
  // at each run, so that a test can count the selections.
  whenTaken(`echo taken >>"$HOME/taken"; echo '${PNG}' | base64 -d >"$2"`)
})

/** Installs a program that runs this script in place of the real selection of a part of the screen. */
function whenTaken(script: string, screen = 'granted') {
  // The same program is asked for the state of the permission. With `--probe-status` it prints
  // that and exits, so the script runs only for a real selection.
  const program = `[ "$1" = --probe-status ] && echo 'screen: ${screen}' && exit\n${script}`
  writeProgram(dataPath('bin', ASSIST_EXECUTABLE), program)
}

/**
 * Despite the `!`, this is undefined until a screenshot has opened the window, and one test relies
 * on that.
 */
const snapWindow = () => desk.windows.all().find(({ options }) => options.route === 'snap')!
const notices = () => desk.seat.notices().map(({ body }) => body)

test('a screenshot waits in its window for the user’s choice, and no other can be taken meanwhile', async () => {
  const main = desk.windows.create({ route: '', width: 900, height: 600, show: true })
  const hidden = vi.fn()
  main.on('hide', hidden)
  const { getSnapPreview } = await import('../windows/snap-window.ts')
  // Both calls start before either has finished, but the main window is hidden once and the script
  // runs once, so the second call takes nothing.
  await Promise.all([snap.startSnapCapture(), snap.startSnapCapture()])
  expect(hidden).toHaveBeenCalledOnce()
  expect(main.isVisible()).toBe(true)
  const page = desk.seat.openPage(snapWindow())
  const preview = { thumb: `data:image/png;base64,${PNG}`, width: 1, height: 1 }
  expect(page.received).toEqual([['snap:show', preview]])
  expect(getSnapPreview()).toEqual(preview)
  expect(snapWindow().isFocused()).toBe(true)

  await snap.startSnapCapture()
  expect(readFileSync(`${process.env.HOME}/taken`, 'utf8')).toBe('taken\n')
  expect(pictures()).toHaveLength(1)

  await snap.handleSnapAction('copy')
  expect([snapWindow().isVisible(), getSnapPreview(), pictures()]).toEqual([false, null, []])
  expect(notices()).toEqual(['Screenshot copied.'])
  // The first choice has used up the waiting screenshot, so this one does nothing and adds no
  // second notification.
  await snap.handleSnapAction('copy')
  expect(notices()).toHaveLength(1)
  await snap.startSnapCapture()
  expect(pictures()).toHaveLength(1)
})

test('a full-screen window is not hidden, since the screen would be black without it', async () => {
  const main = desk.windows.create({ route: '', width: 900, height: 600, show: true })
  const hidden = vi.fn()
  main.on('hide', hidden)
  main.fillsScreen = () => true
  await snap.startSnapCapture()
  expect(hidden).not.toHaveBeenCalled()
  expect(pictures()).toHaveLength(1)
})

test('a screenshot is sent to the chat with a question, and the original files of the last eight are remembered', async () => {
  const { createMainWindow, mainPageReady } = await import('../windows/main-window.ts')
  const { originalSnapFile } = await import('./snap-to-chat.ts')
  const main = createMainWindow()
  const page = desk.seat.openPage(desk.windows.all()[0]!)
  mainPageReady(main)
  const sent: string[] = []
  // These are nine screenshots, one more than the eight that are remembered, so exactly the first
  // is forgotten.
  for (const action of ['ask', 'memory', ...Array(7).fill('ask')]) {
    // Each screenshot needs a different content.
    whenTaken(`(echo '${PNG}' | base64 -d; echo ${sent.length}) >"$2"`)
    await snap.startSnapCapture()
    await snap.handleSnapAction(action)
    const [event, ask] = page.received.at(-1) as [string, { text: string; images: string[] }]
    expect(event).toBe('snap:ask')
    sent.push(ask.images[0]!)
  }
  expect(page.received.slice(0, 2)).toMatchObject([
    ['snap:ask', { text: '📸 Take a look at this screenshot' }],
    ['snap:ask', { text: 'Please ingest the content of this screenshot into my knowledge wiki.' }],
  ])
  // Forgetting a picture doesn't delete its file: all nine are still in the folder, although the
  // first can no longer be found by its picture.
  expect(pictures()).toHaveLength(9)
  expect(originalSnapFile(sent[0]!)).toBeNull()
  const second = originalSnapFile(sent[1]!)!
  // The desk's scaled picture has the same bytes as the original here. As each screenshot ends in
  // a different number, equal bytes show that the right file was found.
  expect(readFileSync(second).toString('base64')).toBe(sent[1]!.split(',')[1])
  // The picture is still remembered, but the file is looked for at each request, so the answer
  // becomes null.
  rmSync(second)
  expect(originalSnapFile(sent[1]!)).toBeNull()
})

test('a screenshot is deleted when its window closes or crashes, and the next one can be taken', async () => {
  // The second round also shows that closing the window in the first has made room for a new
  // screenshot.
  for (const lose of ['close', 'crash']) {
    await snap.startSnapCapture()
    expect(pictures()).toHaveLength(1)
    if (lose === 'close') snapWindow().close()
    else snapWindow().emit('gone', 'crashed')
    expect(pictures()).toEqual([])
  }
})

test('after a cancelled selection the main window comes back, and the user is told when a picture can’t be read', async () => {
  const main = desk.windows.create({ route: '', width: 900, height: 600, show: true })
  // A selection that ends without a file counts as cancelled, so there is neither a window nor a
  // notification.
  whenTaken('exit 1')
  await snap.startSnapCapture()
  expect(main.isFocused()).toBe(true)
  expect([snapWindow(), notices()]).toEqual([undefined, []])

  // Here a file exists but can't be scaled, which is an error: the file is deleted and the user is
  // told.
  whenTaken('echo broken >"$2"')
  await snap.startSnapCapture()
  expect([snapWindow(), pictures()]).toEqual([undefined, []])
  expect(notices()).toEqual(['Snap capture failed — Could not read that screenshot.'])
})

test('a screenshot that is started from the popover shows the window below it', async () => {
  const main = desk.windows.create({ route: '', width: 900, height: 600, show: true })
  const hidden = vi.fn()
  main.on('hide', hidden)
  const { hidePopover, togglePopover } = await import('../windows/popover.ts')
  togglePopover()
  // Not awaited, so that the popover is hidden while the screenshot is still being taken.
  const taken = snap.startSnapCapture()
  // The page in the popover also hides it when something is chosen.
  hidePopover()
  await taken
  expect(hidden).not.toHaveBeenCalled()
  expect(pictures()).toHaveLength(1)
})

test.each([
  // The installed helper has a permission of its own.
  { isPackaged: true, helper: 'denied', detail: /Flip "Ombrel" on .* no restart needed\.$/ },
  // In a terminal, what the helper says about itself doesn't count.
  { isPackaged: false, helper: 'granted', detail: /Flip “iTerm” on .* then restart it\.$/ },
])(
  'without the permission for screenshots, the user is taken to the system settings (installed: $isPackaged)',
  async ({ isPackaged, helper, detail }) => {
    // The terminal's name in the expected text of the second case is derived from this variable.
    vi.stubEnv('__CFBundleIdentifier', 'com.googlecode.iterm2')
    const { useDesktop } = await import('../../platform/desktop.ts')
    useDesktop({
      ...desk,
      application: { ...desk.application, isPackaged },
      pictures: { ...desk.pictures, mayTake: async () => false },
    })
    whenTaken('echo never >"$2"', helper)
    const asked = snap.startSnapCapture()
    // The capture waits for the answer to the dialog, so awaiting it before answering would block
    // the test.
    await vi.waitFor(() => expect(desk.seat.dialogs()).toHaveLength(1))
    const dialog = desk.seat.dialogs()[0] as Extract<OpenDialog, { kind: 'question' }>
    expect(dialog.question.detail).toMatch(detail)
    dialog.answer(0)
    await asked
    expect(desk.seat.opened).toEqual([expect.stringContaining('Privacy_ScreenCapture')])
    expect(pictures()).toEqual([])
  },
)

test('only old pictures that Ombrel has stored are deleted', () => {
  // The folder doesn't exist yet, and this call must not throw.
  sweepOldPictures()
  mkdirSync(folder(), { recursive: true })
  const names = ['clip-1.png', 'notes.png', 'snap-2.png', 'snap-3.png']
  for (const name of names) writeFileSync(`${folder()}/${name}`, '')
  // `utimesSync` takes seconds, not milliseconds. 31 days is one more than pictures are kept.
  const longAgo = Date.now() / 1000 - 31 * 24 * 60 * 60
  // The first three files become old. Of these, "notes.png" stays because its name doesn't fit the
  // pattern, and "snap-3.png" stays because it is new.
  for (const name of names.slice(0, 3)) utimesSync(`${folder()}/${name}`, longAgo, longAgo)
  sweepOldPictures()
  expect(pictures()).toEqual(['notes.png', 'snap-3.png'])
})
