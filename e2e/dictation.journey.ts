// Dictation: the text is inserted where the user is typing, and is not lost when something fails.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test, vi } from 'vitest'
import { button, ombrel, useOmbrel } from './journey.ts'

useOmbrel()
beforeAll(async () => {
  const keysHeard = join(ombrel.home, '.ombrel', 'stand-in', 'keys-heard')
  await vi.waitUntil(() => existsSync(keysHeard), 30_000)
  // The core answers this request after it has noticed that the program that listens to keys is running.
  await ombrel.window().locator('body').evaluate('ombrel.startup.status()')
})

const pill = (text: string) => ombrel.window('dictation').getByText(text)
const composer = () => ombrel.window().getByRole('textbox')

test('a tap on Control begins and ends a dictation, and its text is inserted even if stopping it fails', async () => {
  const { keyboard } = ombrel.page
  await button('Chat').click()
  await composer().fill('Tell Lena: ')
  // Control as part of a shortcut doesn't count as a tap.
  await keyboard.press('Control+End')
  await keyboard.press('Control')
  await ombrel.localService().dictate('the offer is on its way')
  await pill('the offer is on its way').waitFor()
  await ombrel.localService().next({ path: '/v1/dictation/stop', does: 'reset', times: 2 })
  await keyboard.press('Control')
  await pill('Inserted').waitFor()
  expect(await composer().inputValue()).toBe('Tell Lena: the offer is on its way')
  await keyboard.press('Control+z')
  expect(await composer().inputValue()).toBe('Tell Lena: ')
  await pill('Inserted').waitFor({ state: 'detached' })
})

test('when there is no field to type in, the text is copied to the clipboard', async () => {
  const { page } = ombrel
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await button('Home').click()
  await page.keyboard.press('Control')
  await ombrel.localService().dictate('See you at noon')
  await page.keyboard.press('Control')
  // The browser lets a page copy only just after a key, and on a busy machine the words come later.
  await vi.waitFor(async () => {
    await page.keyboard.press('Shift')
    expect(await pill('Copied to clipboard').isVisible()).toBe(true)
  })
  expect(await page.evaluate('navigator.clipboard.readText()')).toBe('See you at noon')
  await pill('Copied to clipboard').waitFor({ state: 'detached' })
})

test('a dictation whose translation has failed can be translated later, from the history', async () => {
  const { gateway } = ombrel
  await gateway.next({ path: '/v1/', having: 'transcribed from one language', status: 500, times: 2 })
  await button('Home').click()
  await ombrel
    .window()
    .getByRole('button', { name: /^Translate/ })
    .first()
    .click()
  await ombrel.localService().dictate('When does the pilot start?')
  await pill('When does the pilot start?').waitFor()
  // The window of the dictation only takes clicks while the pointer is over it, so the pointer must get there first.
  const insert = ombrel.window('dictation').getByRole('button', { name: 'Insert' })
  await insert.hover({ force: true })
  await insert.click()
  await pill("Couldn't translate that — try again").waitFor()

  await button('Dictation').click()
  const row = ombrel.window().getByRole('listitem').filter({ hasText: "Couldn't translate that" })
  await gateway.say('试点什么时候开始？', 'transcribed from one language')
  await row.getByRole('button', { name: 'Retry' }).click()
  await ombrel.window().getByRole('listitem').filter({ hasText: '试点什么时候开始？' }).waitFor()
})

test('what the user has switched off is not offered', async () => {
  const main = ombrel.window()
  await button('Settings').click()
  await main.getByRole('switch', { name: 'Enabled' }).click()
  await main.getByRole('switch', { name: 'Agent team' }).click()

  await button('Home').click()
  await main.getByText('Dictation is turned off').waitFor()
  expect(
    await main
      .getByRole('button', { name: /^Translate/ })
      .first()
      .isDisabled(),
  ).toBe(true)
  await button('Workspaces').click()
  await main.getByText('The team is switched off').waitFor()
  expect(await button('New workspace').count()).toBe(0)

  await ombrel.page.getByRole('button', { name: 'Ombrel in the menu bar' }).click()
  const popover = ombrel.window('popover')
  await popover.getByRole('button', { name: 'Snap' }).waitFor()
  await popover.getByRole('button', { name: 'Dictate' }).waitFor({ state: 'detached' })
})
