// The desk, which shows the windows of Ombrel in one browser page. These tests show a small page of their own in them, and check what
// every window needs: moving, keys, the clipboard, files, links, and a lost connection.

import { spawn } from 'node:child_process'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { type Browser, type BrowserContext, chromium, type FrameLocator, type Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { findBrowser } from '../scripts/browser.ts'
import { createDesk, type Desk } from '../src/platform/desk/desk.ts'
import type { DeskWindow } from '../src/platform/desk/windows.ts'
import { listen } from '../src/testing/listen.ts'
import { makeOwnFolder, removeOwnFolder } from '../src/testing/own-folder.ts'
import { SHOW_OWN_TAB } from './ombrel.ts'

/**
 * The page that each window of these tests shows. Its parts serve different tests: the drag region
 * moves the window and holds a button that must still work, and the fields, the file input and the
 * links are used one by one. The padding leaves room for the window buttons on the left.
 */
const PAGE = `<!doctype html><html><head></head><body>
  <div class="drag-region" style="height: 60px; padding-left: 90px"><button id="ask">Ask</button></div>
  <input id="field"><input id="file" type="file"><a id="link" href="https://example.com/" target="_blank">Link</a>
  <a id="leave" href="https://example.com/">Leave</a><output></output>
  <script type="module" src="./page.js"></script></body></html>`
/**
 * Results are written to `output`, where a test can read them as text. The changed title tells
 * that the pointer was noticed over the page, even where clicks do not reach it.
 */
const SCRIPT = `const output = document.querySelector('output')
  document.getElementById('ask').onclick = async () => { output.textContent = (await ombrel.agents.list()).join() }
  document.getElementById('file').onchange = ({ target }) => {
    output.textContent = ombrel.wiki.pathForFile(target.files[0])
  }
  document.body.onmouseover = () => { document.title = 'hovered' }`

/**
 * The folder and the browser are made once and serve the whole file. The desk, the browser
 * context, the page and the main window are new for each test, so no test sees windows, handlers
 * or a clipboard text that another one has set up in its desk.
 */
let folder: string
let browser: Browser
let context: BrowserContext
let desk: Desk
let page: Page
let main: DeskWindow
let shown: FrameLocator

beforeAll(async () => {
  folder = makeOwnFolder('desk')
  // Set before a desk is created, so that whatever goes to the home folder lands in the folder of
  // the tests.
  process.env.HOME = folder
  mkdirSync(join(folder, 'page'))
  mkdirSync(join(folder, 'files', 'Offers'), { recursive: true })
  writeFileSync(join(folder, 'page', 'index.html'), PAGE)
  writeFileSync(join(folder, 'page', 'page.js'), SCRIPT)
  writeFileSync(join(folder, 'files', 'Offers', 'offer.pdf'), 'an offer')
  browser = await chromium.launch({ executablePath: findBrowser()!, args: SHOW_OWN_TAB })
})

afterAll(async () => {
  await browser.close()
  desk.close()
  removeOwnFolder(folder)
})

beforeEach(async () => {
  // The question marks are for the first test, before which there is neither a desk nor a context.
  desk?.close()
  await context?.close()
  desk = createDesk({ pagesFolder: join(folder, 'page') })
  // This is what `ombrel.agents.list()` in the page gets, so "Ada,Ben" on the screen proves a full
  // round trip to the core.
  desk.requests.handle('agents:list', () => ['Ada', 'Ben'])
  main = desk.windows.create({
    route: '',
    width: 900,
    height: 500,
    show: true,
    windowButtons: { x: 12, y: 12 },
  })
  // The window only reports the link. Passing it to the desk is left to whoever creates the
  // window, here the test.
  main.on('open-link', (url) => void desk.open.link(url))
  context = await browser.newContext({ viewport: { width: 1440, height: 900 } })
  page = await context.newPage()
  // The handler and the window exist before the desk listens, so the page finds both when it
  // loads.
  await page.goto(await desk.listen())
  shown = page.frameLocator('iframe[data-route=""]')
})

test('the first window appears before the core has answered, at the place where it stays', async () => {
  // Opens the desk in a smaller tab and returns the place of the window, with or without an answer
  // from the core.
  const placeOnSmallDesk = async (answers: boolean) => {
    const tab = await context.newPage()
    await tab.setViewportSize({ width: 1000, height: 480 })
    // Without a handler for its messages, the socket opens but never reaches the core.
    if (!answers) await tab.routeWebSocket(/socket/, () => {})
    await tab.goto(page.url())
    const window = tab.locator('.window')
    await window.waitFor()
    // Waits until the core knows the size of this tab. Measured earlier, the place might still be
    // the one from before the answer, and the comparison would prove nothing.
    if (answers) await vi.waitFor(() => expect(desk.screen.primary().bounds.width).toBe(1000))
    return window.boundingBox()
  }
  const early = await placeOnSmallDesk(false)
  // The window is centred, (1000 − 900) / 2 = 50, and begins 28 pixels from the top. Its 500
  // pixels do not fit below that, so the height is cut to 480 − 28 = 452.
  expect(early).toEqual({ x: 50, y: 28, width: 900, height: 452 })
  expect(await placeOnSmallDesk(true)).toEqual(early)
})

test('a window is moved by its drag region, where buttons still work, and the core can keep it from closing', async () => {
  await shown.locator('#ask').click()
  await shown.getByText('Ada,Ben').waitFor()

  const { x, y } = main.bounds()
  // This point is inside the drag region, which is 60 pixels high, and to the right of its button.
  await page.mouse.move(x + 400, y + 30)
  await page.mouse.down()
  await page.mouse.move(x + 300, y + 80, { steps: 5 })
  await page.mouse.up()
  // The pointer went from 400 to 300 and from 30 to 80, so the window moves by −100 and +50.
  await vi.waitFor(() => expect(main.bounds()).toMatchObject({ x: x - 100, y: y + 50 }))

  // `on` returns a function that takes the handler off again, which is called at the end. With
  // `prevent`, the window is hidden instead of destroyed, and "Open Ombrel" offers it again.
  const keep = main.on('close', (event) => {
    event.prevent()
    main.hide()
  })
  await page.getByRole('button', { name: 'Close' }).click()
  await page.getByRole('button', { name: 'Open Ombrel' }).waitFor()
  expect(main.isDestroyed()).toBe(false)
  keep()
})

test('a window that lets clicks through still notices the pointer over it', async () => {
  const { x, y } = main.bounds()
  // The overlay lies over the top left corner of the main window, so the pointer is above both of
  // them.
  const overlay = desk.windows.create({
    route: 'dictation',
    width: 300,
    height: 200,
    x,
    y,
    panel: true,
    focusable: false,
  })
  overlay.setClickThrough(true)
  overlay.showInactive()
  await page.locator('iframe[data-route="dictation"]').waitFor()
  // Playwright refuses a click that another element would receive, so this also fails if the
  // overlay catches it.
  await shown.locator('#field').click()
  await page.keyboard.type('typed below')
  expect(await shown.locator('#field').inputValue()).toBe('typed below')
  // The route of a window stands after the `#` in the address of its frame.
  const frame = page.frames().find((open) => open.url().endsWith('#dictation'))
  await vi.waitFor(async () => expect(await frame!.title()).toBe('hovered'))
})

test('a global shortcut works while the user is typing in a window', async () => {
  const pressed = vi.fn()
  desk.shortcuts.register('Control+M', pressed, () => 'Start notes')
  // The menu entry shows that the page has heard of the shortcut. Pressed earlier, the key would
  // go to the field alone. The menu is closed, so the entry only has to exist and not to be
  // visible.
  await page
    .getByRole('menuitem', { name: /^Start notes/, includeHidden: true })
    .waitFor({ state: 'attached' })
  await shown.locator('#field').press('Control+m')
  await vi.waitFor(() => expect(pressed).toHaveBeenCalledOnce())
})

test('a page cannot take the keyboard from another window, and gets it back when that window closes', async () => {
  const panel = desk.windows.create({ route: 'palette', width: 300, height: 200, panel: true, show: true })
  const field = shown.locator('#field')
  const other = page.frameLocator('iframe[data-route="palette"]').locator('#field')
  // After a window closes, the keyboard comes back a moment later, so the letter is typed again
  // until it arrives. The field can thus hold a letter several times.
  const typeIntoMain = (key: string) =>
    vi.waitFor(async () => {
      await page.keyboard.type(key)
      expect(await field.inputValue()).toContain(key)
    })

  await other.press('a')
  // The page asks for the focus by script, without a click. The next letter must still go to the
  // palette, which gives "ab" there.
  await field.evaluate((element: { focus(): void }) => element.focus())
  await page.keyboard.type('b')
  expect(await other.inputValue()).toBe('ab')
  panel.hide()
  await typeIntoMain('c')

  panel.show()
  await other.press('d')
  panel.hide()
  await typeIntoMain('e')
  // Any number of "c" and then of "e", but no "a", "b" or "d", which were meant for the palette.
  expect(await field.inputValue()).toMatch(/^c+e+$/)
})

test('Tab goes through all windows and back to the first, also while the core changes them', async () => {
  const place = { width: 300, height: 200, panel: true, show: true }
  desk.windows.create({ route: 'live', ...place })
  desk.windows.create({ route: 'banner', ...place, x: 900, focusable: false })
  // A click on each field makes sure that both windows are loaded. The click on the main window
  // after that makes it the one where Tab begins.
  for (const route of ['live', 'banner'])
    await page.frameLocator(`iframe[data-route="${route}"]`).locator('#field').click()
  await shown.locator('#field').click()
  const ways: string[] = []
  // Thirty steps are enough to go round once and begin again, which the pattern at the end asks
  // for.
  for (let tabs = 0; tabs < 30; tabs++) {
    await page.keyboard.press('Tab')
    // A running meeting changes windows like this several times a second.
    main.setBounds({ width: 800 + tabs })
    await page.waitForTimeout(40)
    // While the focus is inside a window, the active element of the outer page is that window's
    // frame. Its title therefore names the window, and other elements are told apart by title or
    // class.
    const place = String(
      await page.evaluate('document.activeElement.title || document.activeElement.className'),
    )
    // Several steps within one window count as one stop.
    if (ways.at(-1) !== place) ways.push(place)
  }
  expect(ways.join()).toMatch(/^Ombrel,Close,Minimise,Zoom,live,banner,.*,Ombrel,Close,/)
})

test('after a click, typed text goes to that window at once, even if the core learns of the click late', async () => {
  const panel = desk.windows.create({ route: 'palette', width: 300, height: 200, panel: true, show: true })
  // Holds back what the page sends to the core by 700 ms. Messages in the other direction pass at
  // once, so the core can act on an outdated idea of which window has the focus.
  await context.routeWebSocket(/socket/, (socket) => {
    const core = socket.connectToServer()
    socket.onMessage((message) => void setTimeout(() => core.send(message), 700))
  })
  // The route applies to sockets that are opened after it was set, so the page has to connect
  // again.
  await page.reload()
  const field = shown.locator('#field')
  const other = page.frameLocator('iframe[data-route="palette"]').locator('#field')
  await other.click()
  await vi.waitFor(() => expect(panel.isFocused()).toBe(true))

  await field.click()
  // The core does not know of the click yet and still takes the palette for the focused window.
  // Once the new width is visible, its message has been handled, and it must not have moved the
  // keyboard back.
  panel.setBounds({ width: 320 })
  const frame = page.locator('iframe[data-route="palette"]')
  await vi.waitFor(async () => expect((await frame.boundingBox())!.width).toBe(320))
  await page.keyboard.type('here')
  expect([await field.inputValue(), await other.inputValue()]).toEqual(['here', ''])
  await vi.waitFor(() => expect(main.isFocused()).toBe(true))
})

test('a field that a hidden page has focused gets the typed text when its window shows again', async () => {
  const field = shown.locator('#field')
  await field.press('a')
  main.hide()
  await page.getByRole('button', { name: 'Open Ombrel' }).waitFor()
  // The hidden page gives up the focus and takes it again, as a page does that prepares a field
  // before it is shown.
  await field.evaluate((element: { blur(): void; focus(): void }) => {
    element.blur()
    element.focus()
  })
  main.show()
  // Typed again until the window has the keyboard, so there may be more than one "b". The "a" from
  // before must still stand in front.
  await vi.waitFor(async () => {
    await page.keyboard.type('b')
    expect(await field.inputValue()).toMatch(/^ab+$/)
  })
})

test('text that is copied in a window reaches the core, and text from the core can be pasted in a window', async () => {
  await shown.locator('#field').fill('from the window')
  await shown.locator('#field').press('ControlOrMeta+a')
  await shown.locator('#field').press('ControlOrMeta+c')
  // The copy reaches the core with a delay, so the check is repeated until the text is there.
  await vi.waitFor(async () => expect(await desk.clipboard.readText()).toBe('from the window'))
  await desk.clipboard.writeText('from the core')
  await shown.locator('#field').press('ControlOrMeta+v')
  await vi.waitFor(async () => expect(await shown.locator('#field').inputValue()).toBe('from the core'))
})

test('the core can read and write a picture on the clipboard, and a text replaces it', async () => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  // Browsers give the clipboard only to a page that has the focus.
  await shown.locator('#field').click()
  const png = await page.screenshot({ clip: { x: 0, y: 0, width: 40, height: 30 } })
  await desk.clipboard.writeImage(png)
  const { image } = await desk.clipboard.read()
  expect(sizeOf(image!)).toEqual([40, 30])
  await desk.clipboard.writeText('a text')
  // A text replaces the whole content. If the picture stayed beside it, a reader would get both.
  expect(await desk.clipboard.read()).toEqual({ text: 'a text', image: null })
})

test('for a picture of the screen, the user chooses a part of it, all of it, or cancels', async () => {
  // A browser only allows pictures of the screen after a click.
  await shown.locator('#field').click()
  // Not awaited here: the promise ends only when the user has chosen, which the test does below.
  const taken = desk.pictures.take()
  const dialog = page.getByRole('dialog', { name: 'Picture of the screen' })
  // The dialog moves while it opens. Its place is measured after the animations, or the drag would
  // begin at the wrong point.
  await dialog.evaluate((drawn: { getAnimations(): { finished: Promise<unknown> }[] }) =>
    Promise.all(drawn.getAnimations().map(({ finished }) => finished)),
  )
  const { x, y, width } = (await dialog.locator('canvas').boundingBox())!
  await page.mouse.move(x + 200, y + 150)
  await page.mouse.down()
  // Dragged to the left and upwards, so the start is the bottom right corner of the part.
  await page.mouse.move(x + 100, y + 100, { steps: 3 })
  await page.mouse.up()
  const part = (await taken)!
  // The canvas shows the screen reduced, and the part is cut from the full picture. On a canvas
  // 720 pixels wide, the scale is 2 and a drag of 100 by 50 gives 200 by 100.
  const scale = 1440 / width
  expect(sizeOf(part)).toEqual([Math.round(100 * scale), Math.round(50 * scale)])

  const small = await desk.pictures.scale(part, 60, 'image/png')
  // The part is twice as wide as high, so a width of 60 gives a height of 30. The data behind the
  // comma of the data URL is the picture itself.
  expect(sizeOf(Buffer.from(small!.split(',')[1]!, 'base64'))).toEqual([60, 30])
  expect(await desk.pictures.scale(part, 1280, 'image/jpeg')).toMatch(/^data:image\/jpeg;base64,/)
  expect(await desk.pictures.scale(Buffer.from('no picture'), 60, 'image/png')).toBeNull()

  const all = desk.pictures.take()
  await dialog.waitFor()
  await page.keyboard.press('Enter')
  expect(sizeOf((await all)!)).toEqual([1440, 900])
  const none = desk.pictures.take()
  await dialog.waitFor()
  await page.keyboard.press('Escape')
  expect(await none).toBeNull()
})

test('a link opens in a new tab after a click; without a click, a notice offers it', async () => {
  // Answers for the outside address, so the test needs no network.
  await context.route('https://example.com/**', (route) => route.fulfill({ body: 'outside' }))
  // The core asks for this link without a click in the page. Browsers block a new tab in that
  // case, so the link is shown for the user to click.
  await desk.open.link('https://example.com/later')
  // The wait begins before the click, because the new tab could otherwise open before anybody
  // listens.
  const offered = context.waitForEvent('page')
  await page.getByRole('link', { name: 'https://example.com/later' }).click()
  expect((await offered).url()).toBe('https://example.com/later')

  const opened = context.waitForEvent('page')
  await shown.locator('#link').click()
  expect((await opened).url()).toBe('https://example.com/')
})

test('a link in a page cannot replace the page with another site', async () => {
  // `false` refuses the navigation. The page must then still be there and answer, which the button
  // "Ask" shows.
  const asked = vi.fn(() => false)
  desk.requests.guardNavigation(asked)
  await shown.locator('#leave').click()
  await vi.waitFor(() => expect(asked).toHaveBeenCalledWith('https://example.com/'))
  await shown.locator('#ask').click()
  await shown.getByText('Ada,Ben').waitFor()
})

test('a web page from another port gets neither the secret key nor any data, and the desk still works after a reload', async () => {
  const heard: string[] = []
  const stranger = createServer((request, response) => {
    // Browsers send cookies to a host regardless of the port. The headers are kept to show that
    // the key does not reach another server on this computer that way.
    heard.push(JSON.stringify(request.headers))
    response.end('<!doctype html>')
  })
  const address = await listen(stranger)
  const foreign = await context.newPage()
  await foreign.goto(address)
  const origin = new URL(page.url()).origin
  const attempts = await foreign.evaluate(async (desk) => {
    const isRefused = (address: string) =>
      fetch(address, { mode: 'no-cors' }).then(
        () => false,
        () => true,
      )
    const socket = new WebSocket(`${desk.replace('http', 'ws')}/socket`)
    const isCut = new Promise((cut) => socket.addEventListener('error', () => cut(true)))
    return [await isRefused(`${desk}/files/folder`), await isRefused(`${desk}/page/index.html`), await isCut]
  }, origin)
  stranger.close()
  const key = await page.evaluate(() => localStorage.getItem('desk-key'))
  expect(key).toMatch(/^[\w-]{32}$/)
  expect(heard.join()).not.toContain(key)
  expect(attempts).toEqual([true, true, true])

  await page.reload()
  await shown.locator('#ask').click()
  await shown.getByText('Ada,Ben').waitFor()
  // The address holds no key after the reload. The page works because it keeps the key in its own
  // storage.
  expect(page.url()).toBe(`${origin}/`)
})

test('a dialog is answered by its buttons or by Escape, and the core learns of a click on a notification', async () => {
  // The answer is the index of the button: 0 for "Stop". Escape counts as `cancelButton`, which is
  // 1 for "Later".
  const question = { message: 'Stop the recording?', buttons: ['Stop', 'Later'], cancelButton: 1 }
  const answered = desk.dialogs.ask(question)
  await page.getByRole('button', { name: 'Stop', exact: true }).click()
  expect(await answered).toBe(0)
  // This question has another text, because the first dialog may still be fading out.
  const left = desk.dialogs.ask({ ...question, message: 'Stop it now?' })
  await page.getByText('Stop it now?').waitFor()
  await page.keyboard.press('Escape')
  expect(await left).toBe(1)

  const clicked = vi.fn()
  desk.notifications.show({ title: 'Minutes', body: 'They are ready.', onClick: clicked })
  await page.getByText('They are ready.').click()
  await vi.waitFor(() => expect(clicked).toHaveBeenCalledOnce())
})

test('files can be chosen with the keyboard, and a file from the browser reaches the core as a copy', async () => {
  const ask = () =>
    desk.dialogs.openFiles({ title: 'Attach', filters: [{ name: 'Documents', extensions: ['pdf'] }] })
  const chosen = ask()
  const path = page.getByLabel('Folder', { exact: true })
  await path.fill(join(folder, 'files'))
  // Enter in the field opens the folder and moves the keyboard to the list, where the letter "o"
  // chooses "Offers" by its beginning.
  await path.press('Enter')
  await page.getByRole('option', { name: 'Offers' }).waitFor()
  await page.keyboard.press('o')
  await page.keyboard.press('Enter')
  await page.getByRole('option', { name: 'offer.pdf' }).waitFor()
  await page.keyboard.press('ArrowDown')
  // The focus stays on the list, which tells screen readers what is chosen.
  const named = `document.activeElement.getAttribute('aria-activedescendant')`
  expect(await page.evaluate(`document.getElementById(${named}).textContent`)).toContain('offer.pdf')
  await page.keyboard.press('Enter')
  const offer = join(folder, 'files', 'Offers', 'offer.pdf')
  expect(await chosen).toEqual([offer])
  // Both dialogs look the same. Without this wait, the next steps could find the one that is still
  // closing.
  await page.getByRole('dialog').waitFor({ state: 'detached' })

  // The path of a file can be typed or pasted, and a choice in the list counts more than a wrong path.
  const chosenAgain = ask()
  // No folder is typed this time: the dialog opens where the last file was chosen.
  await page.getByRole('option', { name: 'offer.pdf' }).waitFor()
  await path.fill(offer)
  await path.press('Enter')
  await page.getByRole('option', { name: 'offer.pdf', selected: true }).waitFor()
  await path.fill('/no/such/place')
  await page.getByRole('option', { name: 'offer.pdf' }).click()
  await page.getByRole('button', { name: 'Open', exact: true }).click()
  expect(await chosenAgain).toEqual([offer])

  await shown
    .locator('#file')
    .setInputFiles({ name: 'from-outside.txt', mimeType: 'text/plain', buffer: Buffer.from('hello') })
  // A browser does not tell a page where a file lies. The path in `output` is that of a copy,
  // which is read to compare the content.
  const copy = await shown.getByText('from-outside.txt').textContent()
  expect(readFileSync(copy!, 'utf8')).toBe('hello')
})

test('a file is saved in the typed folder, and the user is told if there is no such folder', async () => {
  const saved = desk.dialogs.saveFile({ name: 'minutes.md' })
  const path = page.getByLabel('Folder', { exact: true })
  const save = page.getByRole('button', { name: 'Save', exact: true })
  // The dialog fills in a folder by itself a moment after it opens. Waiting for it keeps that from
  // replacing the path typed next.
  await vi.waitFor(async () => expect(await path.inputValue()).not.toBe(''))
  await path.fill(join(folder, 'missing'))
  await save.click()
  await page.getByText('There is no folder').waitFor()
  await path.fill(join(folder, 'files'))
  // With a newly typed folder, the first "Save" only goes there and shows what is in it. The
  // second one saves.
  await save.click()
  await page.getByRole('option', { name: 'Offers' }).waitFor()
  await save.click()
  expect(await saved).toBe(join(folder, 'files', 'minutes.md'))
})

test('a request that is too large is refused, and the page keeps what was typed', async () => {
  desk.requests.handle('recording:saveNoteImage', (_page, [, picture]) => String(picture).length)
  await shown.locator('#field').fill('typed before')
  const save = (letters: number) =>
    shown
      .locator('body')
      .evaluate(`ombrel.recording.saveNoteImage('a', 'x'.repeat(${letters})).catch(String)`)
  // The limit lies between 17 and 34 million letters. `catch(String)` turns the refusal into a
  // text that can be compared.
  expect(await save(34e6)).toMatch(/^Error: This is too large/)
  expect(await save(17e6)).toBe(17e6)
  // A page that connects anew is loaded again and loses its fields, as the next tests show. The
  // text that is still there proves that the refusal did not break the connection.
  expect(await shown.locator('#field').inputValue()).toBe('typed before')
})

test('after an unreadable message to the core, the page connects again', async () => {
  await shown.locator('#field').fill('before')
  // Each message from the page becomes a single brace, which is not valid JSON.
  await page.evaluate(`{
    const { send } = WebSocket.prototype
    WebSocket.prototype.send = function () { send.call(this, '{') }
  }`)
  // Moving the pointer gives the page something to send.
  await page.mouse.move(1, 1)
  // The empty field is the sign that the window was loaded again.
  await vi.waitFor(async () => expect(await shown.locator('#field').inputValue()).toBe(''))
})

test('the page says when the core is restarting or has quit, and connects again after a restart', async () => {
  const source = JSON.stringify(join(import.meta.dirname, '../src/platform/desk/desk.ts'))
  // This desk runs in a process of its own, because it may end and restart that process, which
  // must not be the one of the tests. `JSON.stringify` puts the paths into the program as quoted
  // strings.
  const program = `
    import { createDesk } from ${source}
    const desk = createDesk({ ownsProcess: true, pagesFolder: ${JSON.stringify(join(folder, 'page'))} })
    desk.windows.create({ route: '', width: 900, height: 500, show: true })
    desk.shortcuts.register('Control+R', () => {
      desk.application.relaunch()
      desk.application.quit()
    })
    console.log(await desk.listen())`
  const core = spawn(process.execPath, ['--input-type=module', '-e', program], {})
  // The program prints nothing but the address, so the first output is the link.
  const link = String(await new Promise((started) => core.stdout.once('data', started)))
  await page.goto(link)
  await shown.locator('#field').fill('before')
  await shown.locator('#field').press('Control+r')
  await page.getByText('Ombrel is starting again').waitFor()
  await vi.waitFor(async () => expect(await shown.locator('#field').inputValue()).toBe(''))
  // The link has been used once and is refused the second time, also by the core that was started
  // again.
  expect((await context.request.get(link)).status()).toBe(403)
  core.kill()
  await page.getByText('Ombrel has quit').waitFor()
})

test('a program that takes over the port after the core has quit does not get the secret key', async () => {
  const port = Number(new URL(page.url()).port)
  // After `relaunch`, the page expects the core to come back on the same port, and so it asks
  // whoever answers there.
  desk.application.relaunch()
  desk.application.quit()
  const asked: string[] = []
  const stranger = createServer(({ method, url }, response) => {
    asked.push(`${method} ${url}`)
    response.end('trust me')
  })
  await new Promise<void>((listening) => stranger.listen(port, '127.0.0.1', listening))
  await page.getByText('Ombrel has quit').waitFor()
  // The page asks for a proof before it sends anything else. The wrong answer ends the attempt:
  // there is no second request, and the address of the first holds only a value to be proved.
  expect(asked).toEqual([expect.stringMatching(/^GET \/proof\?for=[\w-]{36}$/)])
  stranger.close()
})

/** A PNG file begins with its width and height. */
function sizeOf(png: Uint8Array): [width: number, height: number] {
  // A plain `Uint8Array` has no method to read a number of four bytes, so the bytes are put into a
  // `Buffer`.
  const bytes = Buffer.from(png)
  // A PNG has 8 bytes of signature, then the length and the name of its first chunk with 4 bytes
  // each. The width therefore begins at byte 16 and the height at 20, both with the highest byte
  // first.
  return [bytes.readUInt32BE(16), bytes.readUInt32BE(20)]
}
