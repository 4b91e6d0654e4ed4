// Snaps of the screen and the command palette, which the user can open from any application.

import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test, vi } from 'vitest'
import { writeData } from '../src/testing/stored-meeting.ts'
import { ombrel, useOmbrel } from './journey.ts'

// Drives the snap window and the palette with real keys and clicks, then looks at what reaches the
// clipboard, the screen and the home folder. The tests share one browser page and its clipboard
// permissions: the hook below grants them and the last test takes them away, so that test has to
// stay last.
useOmbrel()
beforeAll(() => ombrel.page.context().grantPermissions(['clipboard-read', 'clipboard-write']))

/**
 * Runs as a string in the page and gives the types of the first clipboard item. It works only
 * while reading is permitted.
 */
const copiedTypes = () => ombrel.page.evaluate('navigator.clipboard.read().then(([item]) => item.types)')

test('a snap can be copied, or discarded with Escape', async () => {
  const { page } = ombrel
  const dialog = page.getByRole('dialog', { name: 'Picture of the screen' })
  const snap = ombrel.window('snap')
  await ombrel.window().getByRole('button', { name: 'Take a snap' }).click()
  await dialog.waitFor()
  await page.keyboard.press('Enter')
  await snap.getByRole('img', { name: 'Screenshot preview' }).waitFor()
  // The second click must not lead to a second message: waitFor accepts a single match, so two
  // messages at once would fail it.
  await snap.getByRole('button', { name: 'Copy' }).dblclick()
  await page.getByText('Screenshot copied.').waitFor()
  expect(await copiedTypes()).toEqual(['image/png'])

  await page.keyboard.press('Control+s')
  await dialog.waitFor()
  await page.keyboard.press('Enter')
  await snap.getByRole('img', { name: 'Screenshot preview' }).waitFor()
  await page.keyboard.press('Escape')
  // isVisible answers at once without waiting, so the check is repeated until the window is gone.
  await vi.waitFor(async () => expect(await snap.locator('body').isVisible()).toBe(false))
})

test('the palette finds a page and opens it in the main window', async () => {
  const { page } = ombrel
  const palette = ombrel.window('palette')
  const field = palette.getByRole('combobox', { name: 'Search your memory' })
  writeData('wiki/default/wiki/harbour-pilot.md', '# Harbour pilot\n\nForty boats from May on.\n')
  // This page has the word harbour too, so the search must prefer the page that matches the whole
  // query.
  writeData('wiki/default/wiki/gates.md', '# Gates\n\nThe harbour gets new gates.\n')
  // A dialog of the screen in which the page will open.
  const main = ombrel.window()
  await ombrel.goTo('Knowledge')
  await main.getByRole('button', { name: 'Add', exact: true }).click()
  await main.getByRole('dialog').waitFor()

  await page.keyboard.press('ControlOrMeta+Shift+Space')
  // The keys below go to whatever has the focus, so the palette must be open before they are
  // typed.
  await palette.getByRole('option', { name: 'Save clipboard to Knowledge' }).waitFor()
  await page.keyboard.type('harbour pilot')
  // Enter is pressed before the search has finished.
  await page.keyboard.press('Enter')
  await ombrel.window().getByText('Forty boats from May on.').waitFor()
  expect(await field.isVisible()).toBe(false)
  expect(await main.getByRole('dialog').count()).toBe(0)

  await page.keyboard.press('ControlOrMeta+Shift+Space')
  // The last query must be gone when the palette opens again.
  await vi.waitFor(async () => expect(await field.inputValue()).toBe(''))
  const option = palette.getByRole('option')
  const selected = palette.getByRole('option', { selected: true })
  await field.press('ArrowDown')
  // nth counts from 0, so one ArrowDown has moved the highlight from the first option to the
  // second.
  await option.nth(1).and(selected).waitFor()
  // With each letter the highlight starts again, also while the list stays the same.
  await field.press('h')
  await option.first().and(selected).waitFor()
  await field.press('Escape')
  await field.waitFor({ state: 'hidden' })
})

test('a copied picture can be saved as a page, with the text that is in the picture', async () => {
  const { page } = ombrel
  const sheet = await page.context().newPage()
  await sheet.setContent('<h1>Berth 7 is free</h1><p>Ann Lee keeps it until Friday.')
  const picture = await sheet.screenshot({ clip: { x: 0, y: 0, width: 500, height: 120 } })
  await sheet.close()
  await page.evaluate(copyPicture(picture))
  const main = ombrel.window()
  await main.getByRole('button', { name: 'Knowledge', exact: true }).click()

  await page.keyboard.press('ControlOrMeta+Shift+Space')
  await ombrel.window('palette').getByRole('option', { name: 'Save clipboard to Knowledge' }).click()
  await page.getByText('Saved to Knowledge', { exact: true }).waitFor()
  // The text that is copied along is blank, so this title has to come from the picture itself.
  await main.getByRole('button', { name: /Berth 7 is free/ }).waitFor()
  const folder = join(ombrel.home, '.ombrel/wiki/default/raw/doc')
  const name = readdirSync(folder).find((file) => file.endsWith('.md'))!
  const saved = readFileSync(join(folder, name), 'utf8')
  expect(saved).toContain('Ann Lee keeps it until Friday.')
  expect(saved).toMatch(/!\[Screenshot\]\(assets\/.+\.png\)/)
})

test('when the browser refuses access to the clipboard, the user is told once', async () => {
  const { page } = ombrel
  await page.context().clearPermissions()
  await page.keyboard.press('ControlOrMeta+Shift+Space')
  // Both clicks are refused, but the count below allows one message.
  await ombrel.window('palette').getByRole('option', { name: 'Save clipboard to Knowledge' }).dblclick()
  const refusal = page.getByText('The browser refused: it needs your permission')
  await refusal.waitFor()
  expect(await refusal.count()).toBe(1)
})

/** Returns a script for the browser that copies the picture, together with a blank text, as some programs do. */
function copyPicture(png: Buffer): string {
  // The picture travels inside the script as base64. atob makes one letter of each byte, and the
  // letter's code is the byte again: the first byte of a PNG, 137, arrives as the letter with code
  // 137. The block's value is the promise of the write, so evaluate waits until the clipboard is
  // filled.
  return `{
    const bytes = Uint8Array.from(atob('${png.toString('base64')}'), (letter) => letter.charCodeAt(0))
    const picture = new Blob([bytes], { type: 'image/png' })
    const blank = new Blob([' '], { type: 'text/plain' })
    navigator.clipboard.write([new ClipboardItem({ 'image/png': picture, 'text/plain': blank })])
  }`
}
