// From the first start to a home that one returns to.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Ombrel, signIn, startOmbrel } from './ombrel.ts'

let ombrel: Ombrel

beforeAll(async () => {
  ombrel = await startOmbrel()
})
// If the start fails, `ombrel` is still undefined. The `?.` keeps a second error from hiding the
// first.
afterAll(() => ombrel?.close())

test('a new user signs in, lands on Home and finds it again after a restart', async () => {
  await signIn(ombrel)
  const main = ombrel.window()
  await main.getByText('maya@northpine.example').first().waitFor()

  await ombrel.restart()
  // The greeting is matched without the time of day. It must be awaited before the count below,
  // since `count()` doesn't wait and would also be 0 on a page that is still empty.
  await main.getByRole('heading', { name: /^Good / }).waitFor()
  expect(await main.getByRole('button', { name: 'Sign in with browser' }).count()).toBe(0)
})

test('the menu-bar icon opens the popover, and a click elsewhere takes it away', async () => {
  const popover = ombrel.page.locator('iframe[data-route="popover"]')
  await ombrel.page.getByRole('button', { name: /Ombrel.*menu bar|menu-bar/i }).click()
  await popover.waitFor({ state: 'visible' })
  await ombrel.page.mouse.click(300, 600)
  await popover.waitFor({ state: 'hidden' })
})

test('a lost local service is told, and one click brings it back', async () => {
  const main = ombrel.window()
  await ombrel.daemon().stop()
  const banner = main.getByText(/background service is offline/)
  // The application has to notice the loss by itself, which may take a while, hence the long
  // timeout. The locator is evaluated anew at each use, so it also serves to see the banner go.
  await banner.waitFor({ timeout: 30_000 })
  await main.getByRole('button', { name: 'Restart background service' }).click()
  await banner.waitFor({ state: 'hidden' })
})
