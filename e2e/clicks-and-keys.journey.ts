// Clicks and keys: a careless double click destroys nothing, undo works, and everything can be reached with the keyboard alone.

import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { beforeAll, expect, test, vi } from 'vitest'
import { makeMeetings } from '../scripts/bench/make-meetings.ts'
import { writeData } from '../src/testing/stored-meeting.ts'
import { button, main, ombrel, requestsWith, useOmbrel } from './journey.ts'

/**
 * The meetings are made once, and the tests share one running application and its data. They
 * therefore depend on their order: a test begins on the screen where the one before it stopped,
 * and a meeting that one test deletes or renames stays so for the next. `ids[0]` names the folder
 * of "Design sync 0", which no test here deletes.
 */
let ids: string[]
useOmbrel()
// `ombrel.home` must be set when this hook runs, so it stands after the call of `useOmbrel()`.
beforeAll(async () => {
  ids = makeMeetings(ombrel.home, 6)
})

test('a double click on "Delete" or "Regenerate" does only what one click does', async () => {
  await button('Meetings').click()
  const row = main().getByRole('listitem').filter({ hasText: 'Warehouse weekly 1' })
  await row.hover()
  // The first click opens the question. If the second one answered it, the wait for "Delete this
  // meeting?" would fail.
  await row.getByRole('button', { name: 'Delete meeting' }).dblclick()
  await main().getByText('Delete this meeting?').waitFor()
  // The next row moves under the pointer, and the second click must not open it.
  await button('Delete').dblclick()
  // Six meetings less one make five. A second deletion would lead to "4 total".
  await main().getByText('5 total').waitFor()
  expect(await main().getByRole('article').count()).toBe(0)

  await button('Design sync 0').dblclick()
  // As with deleting, the first click may only ask. The text about the replaced summary has to be
  // on the screen after both clicks.
  await button('Regenerate').dblclick()
  await main().getByText('The current summary is replaced.').waitFor()
  await button('Delete this meeting').dblclick()
  await main().getByText('Delete this meeting?').waitFor()
  // No text field is open, so none of these double clicks has begun to edit something under the
  // pointer.
  expect(await main().getByRole('textbox').count()).toBe(0)
  // A confirmed "Regenerate" would have sent a request to the model. The empty list shows that the
  // question was not answered by the second click.
  expect(await requestsWith('action_items')).toEqual([])
  // Goes back to the list, where the later tests look for their meetings.
  await button(/^Meetings \//).click()
})

test('a double click removes only one note, and it can be restored', async () => {
  await button('To-dos').click()
  for (const text of ['Book the flight tomorrow at 9am', 'Pay the rent', 'Call home']) {
    // The first click opens a field. The second one must not close it.
    await main().getByTitle('Add a sticky note').dblclick()
    await ombrel.page.keyboard.type(text)
    await ombrel.page.keyboard.press('Enter')
    // Waits until the note is stored and shown before the next double click, which would otherwise
    // fall into a screen that is still changing.
    await main().getByRole('article').filter({ hasText: text }).waitFor()
  }
  const notes = main().getByRole('article')
  const flight = notes.filter({ hasText: 'flight' })
  // The text is kept from before the removal, to check below that "Undo" brings back the same note
  // unchanged.
  const before = await flight.innerText()
  await flight.hover()
  await flight.getByRole('button', { name: 'Remove' }).dblclick()
  await flight.waitFor({ state: 'detached' })
  // Three notes less one make two. If the second click also removed the note that moved up, one
  // would be left.
  expect(await notes.count()).toBe(2)
  await button('Undo').click()
  // Only the place and the text of the restored note matter: it must be the first of three again,
  // whatever the other two say.
  const others = [expect.any(String), expect.any(String)]
  await vi.waitFor(async () => expect(await notes.allInnerTexts()).toEqual([before, ...others]))

  await notes.getByText('Pay the rent').click()
  const editor = main().getByRole('textbox', { name: 'Edit the note' })
  // The computed style is an object, and the template string turns it into text. "solid" means
  // that the field shows an outline while it has the focus.
  expect(await editor.evaluate((field) => `${field.computedStyleMap().get('outline-style')}`)).toBe('solid')
  // "Done" and "Remove" would look like "save" and "cancel" here.
  expect(await notes.filter({ has: editor }).getByRole('button').count()).toBe(0)
  await editor.press('Escape')

  // A third click is meant for the note that has moved under the pointer.
  const rent = notes.filter({ hasText: 'Pay the rent' })
  await rent.hover()
  // Three quick clicks at one place: the first removes "Pay the rent", the second is ignored as
  // part of a double click, and the third removes "Call home", which has moved up. Of three notes
  // the one about the flight is left.
  await rent.getByRole('button', { name: 'Remove' }).click({ clickCount: 3 })
  await vi.waitFor(async () => expect(await notes.allInnerTexts()).toEqual([before]))
  await button('Undo').click()
})

// This test begins on the to-dos, where the test before it ended.
test('after a note is written with the keyboard, Enter begins the next one', async () => {
  const { keyboard } = ombrel.page
  const add = main().getByTitle('Add a sticky note')
  // The focus is set by hand only here. In the second and third round, Enter reaches the button
  // just because the application has put the focus back on it.
  await add.focus()
  for (const text of ['Buy milk', 'Feed the cat', 'Sweep the yard']) {
    await keyboard.press('Enter')
    await keyboard.type(text)
    await keyboard.press('Enter')
    await main().getByRole('article').filter({ hasText: text }).waitFor()
    // `and` matches when the button itself is the focused element. Without this wait, the next
    // Enter could be pressed before the focus has returned.
    await add.and(main().locator(':focus')).waitFor()
  }
})

test('a note that is still being stored when the user comes back is not in its box again', async () => {
  const body = main().locator('body')
  // Storing is made to hang: the replaced function waits until `storeNote` is called and only then
  // passes the text on. The script runs through an element of the main window, so that `window`
  // and `ombrel` belong to that window and not to the page around it.
  await body.evaluate(`
    window.addTodo = ombrel.todos.add
    ombrel.todos.add = async (text) => {
      await new Promise((go) => { window.storeNote = go })
      return window.addTodo(text)
    }
  `)
  const add = main().getByTitle('Add a sticky note')
  await add.click()
  await ombrel.page.keyboard.type('Lock the shed')
  // The note was not finished with Enter. Leaving the screen is what begins to store it.
  await button('Home').click()
  await button('To-dos').click()
  // The button is there again while the note is still being stored, so the box has not opened with
  // the old text in it.
  await add.waitFor()
  // The original function is put back first, for later notes. The waiting call is then released,
  // and still works because it uses `window.addTodo`.
  await body.evaluate('ombrel.todos.add = window.addTodo; window.storeNote()')
  await main().getByRole('article').filter({ hasText: 'Lock the shed' }).waitFor()
})

test('Ctrl+Z in the editor of a summary undoes the typing, and not what a toast offers to undo', async () => {
  await button('Meetings').click()
  await button('Design sync 0').click()
  const editor = main().getByRole('textbox', { name: 'Summary' })
  const open = () => main().getByText('Key Discussion Points').click()
  await open()
  const before = await editor.innerText()
  await editor.press('End')
  await ombrel.page.keyboard.type(' of today')
  // Escape drops the typed words and leaves a toast that offers to bring them back, as the two
  // checks below show.
  await editor.press('Escape')

  await open()
  await editor.press('End')
  await ombrel.page.keyboard.type(' again')
  await editor.press('Control+z')
  // " again" is gone and " of today" has not come back, so the key was handled by the editor. Had
  // the toast taken it, its "Undo" would no longer be there to count.
  expect(await editor.innerText()).toBe(before)
  expect(await button('Undo').count()).toBe(1)
  await editor.press('Escape')
  await button(/^Meetings \//).click()
})

test('bullet points that are cut and pasted within a summary keep their form and their time in the meeting', async () => {
  const file = join(ombrel.home, '.ombrel', 'data', 'note-taking', ids[0]!, 'finalize.json')
  // Reads the file anew on each call, because the test compares the summary before and after
  // saving. Each line of it is one entry.
  const points = () => JSON.parse(readFileSync(file, 'utf8')).summary.split('\n') as string[]
  const [heading, first, second, ...others] = points()
  const { keyboard } = ombrel.page
  await button('Design sync 0').click()
  await main().getByText('Key Discussion Points').click()
  // The click has put the cursor into the heading. The selection runs from the end of that line to
  // the end of the second point, so it begins with a line break and holds both points.
  for (const key of ['End', 'Shift+ArrowDown', 'Shift+ArrowDown', 'Shift+End', 'Control+x']) {
    await keyboard.press(key)
  }
  await keyboard.press('Control+End')
  await keyboard.press('Control+v')
  await button('Save').click()
  // Saving takes a moment, and `vi.waitFor` tries again as long as the file is old or cannot be
  // parsed. The lines are compared as stored, so a lost bullet or time would show.
  await vi.waitFor(() => expect(points()).toEqual([heading, ...others, first, second]))
  await button(/^Meetings \//).click()
})

/** Returns the label of the element that has the focus in the main window. */
async function focused(): Promise<string> {
  // A control inside a `label` may have no text of its own, so the text of that label is used
  // before the element's own. If nothing has the focus, the locator waits for an element that has.
  return main()
    .locator(':focus')
    .evaluate(
      (element) => element.getAttribute('aria-label') ?? (element.closest('label') ?? element).textContent,
    )
}

test('after each step with the keyboard, the focus goes to what the user needs next', async () => {
  const { keyboard } = ombrel.page
  // Presses a key and waits until the label of the focused element fits. A string may be any part
  // of the label, so a pattern with `^` and `$` is used where a longer label, such as "Delete
  // meeting" for "Delete", must not pass.
  const press = async (key: string, next: string | RegExp) => {
    await keyboard.press(key)
    await vi.waitFor(async () => expect(await focused()).toMatch(next))
  }
  await button('Meetings').click()
  await button('Interview 2').focus()
  // `textContent` joins the parts without spaces, which is why the title and the date run together
  // in this pattern.
  await press('Enter', /^Interview 2Sep 30.*Transcript/)
  await press('Tab', /^Interview 2$/)
  await press('Enter', 'Title')
  await press('Escape', /^Interview 2$/)
  await button(/^Meetings \//).focus()
  // Back in the list, the focus is on the meeting that was open, so that the user can go on from
  // there.
  await press('Enter', /^Interview 2$/)

  await press('Tab', 'Delete meeting')
  // The question begins at "Cancel", so a second Enter pressed by mistake deletes nothing.
  await press('Enter', 'Cancel')
  await press('Tab', /^Delete$/)
  // The focused row is gone after the deletion, and the focus moves to the one that followed it.
  // The same holds below for a meeting that is deleted while it is open. Three of the six meetings
  // are left after that.
  await press('Enter', 'Budget review 3')
  await press('Enter', /^Budget review 3Sep/)
  await button('Delete this meeting').focus()
  await press('Enter', 'Cancel')
  await press('Tab', /^Delete$/)
  await press('Enter', '季度规划 4')

  await button('Link calendar').focus()
  await press('Enter', /Apple Calendar/)
  await press('Enter', 'switch')
  await keyboard.press('Escape')

  // Somebody who has chosen where to go in a dialog goes on there, and not where the dialog was opened.
  await button(/^Connected$/).focus()
  await press('Enter', 'Tools')
  await main().getByRole('button', { name: 'Add its MCP server' }).focus()
  await press('Enter', /^MCP servers/)
  // A shortcut takes the focus off the menu bar of the desk.
  await ombrel.page.getByRole('button', { name: 'Ombrel in the menu bar' }).focus()
  await keyboard.press('ControlOrMeta+Shift+Space')
  // The palette is another window than the main one, so its field is looked up there.
  await ombrel.window('palette').locator('[role=combobox]:focus').waitFor()
  await keyboard.press('Escape')
  await button('Meetings').click()
})

test('a toast covers no part of a dialog or a drawer, and its button works while they are open', async () => {
  const note = main().getByRole('article').filter({ hasText: 'Water the ferns' })
  const panel = main().getByRole('dialog')
  await button('To-dos').click()
  await main().getByTitle('Add a sticky note').click()
  await ombrel.page.keyboard.type('Water the ferns')
  await ombrel.page.keyboard.press('Enter')

  // Each path lists the buttons that open one panel: first a dialog, then a drawer that is reached
  // through the chat.
  for (const path of [['Connected'], ['Chat', 'Memory']]) {
    await note.hover()
    await note.getByRole('button', { name: 'Remove' }).click()
    for (const name of path) await button(name).click()
    const over = (await panel.boundingBox())!
    const toast = (await main().locator('[data-toast]').boundingBox())!
    // The toast must lie fully below the panel or fully to the left of it.
    expect(toast.y >= over.y + over.height || toast.x + toast.width <= over.x).toBe(true)
    await button('Undo').click()
    // A click on the toast is outside the panel, yet the focus must stay in the panel.
    expect(await panel.evaluate((element) => element.contains(element.ownerDocument.activeElement))).toBe(
      true,
    )
    await ombrel.page.keyboard.press('Escape')
    await button('To-dos').click()
    // "Undo" has brought the note back, and the second round needs it to be removed again.
    await note.waitFor()
  }
})

test('a button that is busy keeps the focus, and neither keys, clicks nor its form press it again', async () => {
  const { keyboard } = ombrel.page
  const expectOneRequest = async () => {
    const requests = await ombrel.gateway.asked('/v1/org')
    // The same path is also asked for with other methods, so only the POST that creates the team
    // is counted.
    expect(requests.filter(({ method }) => method === 'POST')).toHaveLength(1)
  }
  // The answer is held back until `reset` below, which keeps the button busy during the presses.
  await ombrel.gateway.next({ path: '/v1/org', method: 'POST', does: 'pass', held: true, times: 0 })
  await button('Settings').click()
  await button('Create a team').click()
  await keyboard.type('Northpine')
  await keyboard.press('Tab')
  await keyboard.press('Enter')
  // `disabled` also matches `aria-disabled`. A button with the real `disabled` attribute could not
  // keep the focus, which the next line asks for.
  const create = main().getByRole('button', { name: 'Creating', disabled: true })
  await create.and(main().locator(':focus')).waitFor()
  await vi.waitFor(expectOneRequest)
  for (const key of ['Enter', 'Space']) await keyboard.press(key)
  // `force` skips Playwright's wait for the button to be enabled, which would not end while the
  // request is held.
  await create.click({ force: true })
  // Enter in a text field submits its form without touching the button, so this way has to be
  // blocked separately.
  await main().getByRole('textbox', { name: 'Team name' }).press('Enter')
  await expectOneRequest()
  await ombrel.gateway.reset()
  await main().getByRole('heading', { name: 'Northpine' }).waitFor()
  await button('Meetings').click()
})

test('a title is changed where it stands: Escape drops what was typed, leaving the field stores it, and what is refused stays in it', async () => {
  const title = main().getByRole('heading', { level: 1 })
  const field = main().getByRole('textbox', { name: 'Title' })
  const leave = () => button(/^Meetings \//).click()
  await button('季度规划 4').click()
  await title.getByRole('button').dblclick()
  // What is typed after a careless click must not replace the title.
  await ombrel.page.keyboard.type(' draft')
  // The typed words stand after the old title. If the double click had selected a word, they would
  // have replaced it.
  expect(await field.inputValue()).toBe('季度规划 4 draft')
  await field.press('Escape')
  expect(await title.innerText()).toBe('季度规划 4')

  const body = main().locator('body')
  // From here on storing a title fails, until the original function is put back.
  await body.evaluate(`
    window.setTitle = ombrel.meetings.setTitle
    ombrel.meetings.setTitle = () => Promise.reject(new Error('ENOSPC'))
  `)
  await title.getByRole('button').click()
  await field.fill('Budget of May')
  await field.press('Enter')
  await main().getByText("Couldn't save the new title").waitFor()
  expect(await field.inputValue()).toBe('Budget of May')
  await leave()
  // The list still shows the old title, since the new one was refused. The field opens with the
  // refused text, so that it is not lost.
  await button('季度规划 4').click()
  expect(await field.inputValue()).toBe('Budget of May')
  await body.evaluate('ombrel.meetings.setTitle = window.setTitle')
  // Enter is not pressed this time: leaving the field is enough to store the title.
  await leave()
  await button('Budget of May').waitFor()
})

test('the focus does not return to a field that the user has left, nor to a button when their field disappears', async () => {
  const search = main().getByLabel('Search meetings')
  const isAnywhere = async () => {
    // The focus could come back a little later, so a check right away would prove nothing.
    await ombrel.page.waitForTimeout(100)
    return (await main().locator(':focus').count()) > 0
  }
  await search.click()
  await main().getByRole('heading', { name: 'Meetings', exact: true }).click()
  await ombrel.page.keyboard.press('PageDown')
  // Changes the document without touching the focus. Such a change must not be taken for the loss
  // of the field, which the user left by a click.
  await main()
    .locator('body')
    .evaluate((body) => body.append('A change'))
  expect(await isAnywhere()).toBe(false)

  // A letter would hide the meetings that the next tests open.
  await search.press('Space')
  // The field is removed while it has the focus. `:focus` then matches nothing, unless the
  // application moves the focus to something else.
  await search.evaluate((field) => field.remove())
  expect(await isAnywhere()).toBe(false)
})

test('a picture in the notes is shown whole, and a toast does not cover the field for questions', async () => {
  const folder = join(ombrel.home, '.ombrel', 'data', 'note-taking', ids[0]!)
  mkdirSync(join(folder, 'images'), { recursive: true })
  // Width and height in pixels: very wide, very tall, smaller than a button, and as large as a
  // screen. What the screenshots show does not matter, only their size.
  const shapes = { wide: [1400, 100], tall: [100, 850], tiny: [16, 16], screen: [1280, 800] }
  for (const [name, [width, height]] of Object.entries(shapes)) {
    const clip = { x: 0, y: 0, width: width!, height: height! }
    await ombrel.page.screenshot({ path: join(folder, 'images', `note-${name}.png`), clip })
  }
  const lines = Object.keys(shapes).map((name) => `![image](images/note-${name}.png)`)
  writeFileSync(join(folder, 'notes.md'), `One\nTwo\nThree\nFour\n\n${lines.join('\n')}\n`)

  await button('Design sync 0').click()
  const pictures = button('Show the picture').locator('img')
  await vi.waitFor(async () => expect(await pictures.count()).toBe(4))
  // The pictures stand in the notes in the order of `shapes`, so the same index finds a picture
  // and its size.
  for (const [at, shape] of Object.values(shapes).entries()) await expectWhole(pictures.nth(at), shape)

  const preview = main().getByRole('dialog', { name: 'Image preview' })
  const pictureButton = main().getByRole('button', { name: 'Show the picture' }).first()
  await pictureButton.press('Enter')
  await preview.waitFor()
  // Tab in both directions must not lead out of the preview. The next check finds the focus still
  // inside it.
  for (const key of ['Tab', 'Tab', 'Shift+Tab']) await ombrel.page.keyboard.press(key)
  expect(await preview.locator(':focus').count()).toBe(1)
  await ombrel.page.keyboard.press('Enter')
  await preview.waitFor({ state: 'detached' })
  await vi.waitFor(async () => expect(await pictureButton.and(main().locator(':focus')).count()).toBe(1))

  await ombrel.page.keyboard.press('Control+j')
  await main().getByLabel('Your question').waitFor()
  await button('Save minutes as Markdown').click()
  // The dialog for saving belongs to the desk around the windows, so it is looked up in the page
  // and not in `main()`.
  await ombrel.page.getByRole('button', { name: 'Save', exact: true }).click()
  const toast = (await main().getByText('Minutes saved').boundingBox())!
  const panel = (await main().getByRole('region', { name: 'Ask Ombrel' }).boundingBox())!
  expect(toast.y + toast.height).toBeLessThan(panel.y)
})

test('when a field disappears while an input method is composing, no button gets the focus', async () => {
  const { page } = ombrel
  await button('Meetings').focus()
  await page.keyboard.press('Enter')
  const search = main().getByLabel('Search meetings')
  await search.fill('')
  const devtools = await page.context().newCDPSession(page)
  // `keyboard.type` does not compose, so the DevTools protocol begins a composition: "ni" is in
  // the field but not yet committed, with the cursor after its two letters.
  await devtools.send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 })
  expect(await search.inputValue()).toBe('ni')
  await search.evaluate((field) => field.remove())
  await page.waitForTimeout(100)
  expect(await main().locator(':focus').count()).toBe(0)
})

test('a toast stays while the window is hidden, and long enough afterwards to be read', async () => {
  const { page } = ombrel
  // The page around the windows gets the changed `hidden`, and the document of the main window
  // gets the event. `configurable` lets the second call define the property again.
  const hide = (isHidden: boolean) =>
    page.evaluate(`{
      Object.defineProperty(document, 'hidden', { configurable: true, value: ${isHidden} })
      const { contentDocument } = document.querySelector('iframe[data-route=""]')
      contentDocument.dispatchEvent(new Event('visibilitychange'))
    }`)
  // Must come before the toast appears, so that the toast's timer runs on the clock that the test
  // controls.
  await page.clock.install()
  await button('To-dos').click()
  await main().getByTitle('Add a sticky note').click()
  await page.keyboard.type('Water the plants')
  await page.keyboard.press('Enter')
  const note = main().getByRole('article').filter({ hasText: 'Water the plants' })
  await note.hover()
  await note.getByRole('button', { name: 'Remove' }).click()
  const toast = main().getByText('Note removed')
  await toast.waitFor()
  await hide(true)
  // The toast outlives 13 seconds in the hidden window. After the return it is still there at 5
  // seconds and gone by 10.
  await page.clock.runFor(13_000)
  await hide(false)
  await page.clock.runFor(5000)
  expect(await toast.isVisible()).toBe(true)
  await page.clock.runFor(5000)
  await toast.waitFor({ state: 'detached' })
})

/** Checks that a picture has its original proportions and that no side of it is covered or cut off. */
async function expectWhole(picture: Locator, [width, height]: number[]): Promise<void> {
  // `elementFromPoint` finds nothing outside the visible area, so the picture has to be scrolled
  // into it first.
  await picture.scrollIntoViewIfNeeded()
  const box = (await picture.boundingBox())!
  // With 0 digits, the ratios may differ by less than 0.5. For the wide picture, 1400 / 100 = 14,
  // so a ratio of 13.6 passes and 13.4 does not.
  expect(box.width / box.height).toBeCloseTo(width! / height!, 0)
  const seen = await picture.evaluate((image) => {
    const { left, right, top, bottom } = image.getBoundingClientRect()
    const [x, y] = [(left + right) / 2, (top + bottom) / 2]
    // One point in the middle of each side, a pixel inside the picture. If something covers the
    // picture there, or a container cuts it off, another element is found and the side is missing
    // from the result.
    const edges = { top: [x, top + 1], bottom: [x, bottom - 1], left: [left + 1, y], right: [right - 1, y] }
    return Object.entries(edges)
      .filter(([, [x, y]]) => image.ownerDocument.elementFromPoint(x!, y!) === image)
      .map(([edge]) => edge)
  })
  expect(seen).toEqual(['top', 'bottom', 'left', 'right'])
}

test('in a dialog, Enter keeps what is chosen in a menu, and Escape closes only what is open', async () => {
  // Gives the field for articles a page to offer, so that its list has something to open with.
  writeData('wiki/default/wiki/harbour.md', '# Harbour\n\nForty boats.\n')
  await button('Meetings').click()
  await button('Start meeting notes').click()
  // A menu opens at what is chosen, so Enter changes nothing.
  const { keyboard } = ombrel.page
  const language = main().getByRole('button', { name: /^Main language/ })
  const chosen = main().getByRole('menuitemradio', { checked: true })
  await language.press('Enter')
  await chosen.and(main().locator(':focus')).waitFor()
  await keyboard.press('ArrowDown')
  await main()
    .getByRole('menuitemradio', { name: /^Mandarin/ })
    .and(main().locator(':focus'))
    .waitFor()
  await keyboard.press('Enter')
  // The checked entry disappears with the menu, so this waits until the menu has closed.
  await chosen.waitFor({ state: 'detached' })
  expect(await language.innerText()).toBe('中文')
  // Opened again, the menu must begin at the new choice. If it began at the first entry, Enter
  // would change the language.
  await language.press('Enter')
  await chosen.and(main().locator(':focus')).waitFor()
  await keyboard.press('Enter')
  await chosen.waitFor({ state: 'detached' })
  expect(await language.innerText()).toBe('中文')

  const field = main().getByRole('combobox', { name: 'Articles' })
  await field.click()
  const page = main().getByRole('option', { name: 'Harbour' })
  await page.waitFor()
  // The first Escape closes only the list and the second one the dialog. If the first closed both,
  // the typed values would be lost with the dialog.
  await field.press('Escape')
  await page.waitFor({ state: 'detached' })
  expect(await field.isVisible()).toBe(true)
  await field.press('Escape')
  await field.waitFor({ state: 'detached' })
})

test('a screen whose code could not be loaded can be tried again', async () => {
  const code = /assets\/todos-.*\.js/
  await ombrel.page.route(code, (request) => request.abort())
  // After a reload the code of the screen has to be fetched again, and the route above makes that
  // fail.
  await ombrel.page.reload()
  await button('To-dos').click()
  await main().getByText("To-dos couldn't be shown").waitFor()
  // The route is still in place, so this attempt fails too and the message must remain usable for
  // another one.
  await button('Try again').click()
  await main().getByText("To-dos couldn't be shown").waitFor()
  await ombrel.page.unroute(code)
  await button('Try again').click()
  await main().getByTitle('Add a sticky note').waitFor()
})
