// A folder in which coding agents may work: how it is chosen, and that everything an agent changes there can be seen and undone.

import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { tellAgent } from '../stand-ins/testing.ts'
import { ombrel, say, useOmbrel } from './journey.ts'

useOmbrel()

test('the user chooses a folder, hands over a task, sees what has changed, and undoes it', async () => {
  const { page, home } = ombrel
  const main = ombrel.window()
  const button = (name: string) => main.getByRole('button', { name, exact: true })
  const folder = join(home, 'code', 'shop')
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'prices.txt'), 'tea 3\n')

  await ombrel.goTo('Workspaces')
  await button('Choose a folder').click()
  await page.getByRole('textbox').fill(folder)
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Use this folder' }).click()
  await main.getByRole('radio', { name: 'Read only' }).press('ArrowDown')
  // On a choice, Enter must not send the form.
  await page.keyboard.press('Enter')
  expect(await main.getByRole('radio', { name: 'Can edit files' }).isChecked()).toBe(true)
  await button('Add workspace').click()
  await main.getByText('Used in Chat').waitFor()

  await button('Open Chat').click()
  await button('shop').waitFor()
  tellAgent('codex', { script: 'echo "tea 4" > prices.txt', answer: 'Tea costs 4 now.' })
  await say(`@codex raise the price of tea${' by a little'.repeat(20)}`)
  // Until then, the agent is at work, and what the user changes counts as its changes.
  await button('Undo these changes').waitFor()
  expect(readFileSync(join(folder, 'prices.txt'), 'utf8')).toBe('tea 4\n')

  await page.setViewportSize({ width: 800, height: 600 })
  await button('View changes').click()
  await main.getByText('+tea 4').waitFor()
  expect((await main.getByRole('dialog').boundingBox())!.width).toBeLessThan(800)
  await page.keyboard.press('Escape')

  writeFileSync(join(folder, 'prices.txt'), 'tea 5\n')
  await button('Undo these changes').click()
  await main.getByText('These files changed after the run: prices.txt').waitFor()
  expect(readFileSync(join(folder, 'prices.txt'), 'utf8')).toBe('tea 5\n')
  await button('Undo anyway').click()
  await vi.waitFor(() => expect(readFileSync(join(folder, 'prices.txt'), 'utf8')).toBe('tea 3\n'))
  // While the agent was at work, the user may have changed the same file, so an undo can still be taken back after a restart.
  await button('Bring the changes back').press('Enter')
  await vi.waitFor(() => expect(readFileSync(join(folder, 'prices.txt'), 'utf8')).toBe('tea 5\n'))
  await button('Undo these changes').waitFor()
  const focused = () => main.locator('html').evaluate('document.activeElement.innerText')
  await vi.waitFor(async () => expect(await focused()).toBe('Undo these changes'))
})

test('the form for a new workspace waits for the user, and after Escape in it, Enter does not press a button of another one', async () => {
  const { page, home } = ombrel
  const main = ombrel.window()
  await ombrel.goTo('Workspaces')
  // On a slow disk, whoever is quick still gets the folder that they have typed.
  await page.route(/folder\?path=.*code/, async (route) => {
    await wait(500)
    await route.continue()
  })
  await main.getByRole('button', { name: 'New workspace' }).press('Enter')
  await page.getByRole('textbox').fill(join(home, 'code'))
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Use this folder' }).click()
  await main.getByTitle(join(home, 'code')).waitFor()
  const name = main.getByRole('textbox', { name: 'Name' })
  await name.fill('Harbour')
  await ombrel.goTo('Home')
  await ombrel.goTo('Workspaces')
  await vi.waitFor(async () => expect(await name.inputValue()).toBe('Harbour'))
  await name.press('Escape')
  const focused = () => main.locator('html').evaluate('document.activeElement.tagName')
  await vi.waitFor(async () => expect(await focused()).toBe('LI'))
})
