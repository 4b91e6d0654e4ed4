// What works from any application: a snap of the screen, and the command palette.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Ombrel, startOmbrel } from './ombrel.ts'
import { signIn } from './signing-in.ts'

let ombrel: Ombrel

beforeAll(async () => {
  ombrel = await startOmbrel({ conversation: 'none' })
  await ombrel.page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await signIn(ombrel)
})
afterAll(() => ombrel?.close())

const copiedTypes = () => ombrel.page.evaluate('navigator.clipboard.read().then(([item]) => item.types)')

test('a part of the screen is copied, or thrown away with Escape', async () => {
  const { page } = ombrel
  const dialog = page.getByRole('dialog', { name: 'Picture of the screen' })
  const snap = ombrel.window('snap')
  await ombrel.window().getByRole('button', { name: 'Take a snap' }).click()
  await dialog.waitFor()
  await page.keyboard.press('Enter')
  await snap.getByRole('img', { name: 'Screenshot preview' }).waitFor()
  await snap.getByRole('button', { name: 'Copy' }).dblclick()
  await page.getByText('Screenshot copied.').waitFor()
  expect(await copiedTypes()).toEqual(['image/png'])

  await page.keyboard.press('Control+s')
  await dialog.waitFor()
  await page.keyboard.press('Enter')
  await snap.getByRole('img', { name: 'Screenshot preview' }).waitFor()
  await page.keyboard.press('Escape')
  await vi.waitFor(async () => expect(await snap.locator('body').isVisible()).toBe(false))
})
