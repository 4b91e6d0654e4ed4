// Recordings and articles that the user sends from the phone arrive in Ombrel.

import type { Page } from 'playwright-core'
import { beforeAll, test } from 'vitest'
import { ombrel, useOmbrel } from './journey.ts'

/**
 * Plays the phone in a second tab of the same browser, on a page that the gateway serves. Each
 * test sends something there, waits until the phone page shows it, and then returns to Ombrel's
 * tab to see it arrive. The hook needs a running application for its browser and gateway, so
 * useOmbrel is called before it.
 */
let phone: Page
useOmbrel()
beforeAll(async () => {
  phone = await ombrel.page.context().newPage()
  await phone.goto(`${ombrel.gateway.url}/phone`)
})

/** Leaves the window of Ombrel for a moment, since Ombrel looks for new things when the user comes back. */
async function comeBackTo(view: string): Promise<void> {
  await ombrel.page.bringToFront()
  // The page is 900 high, so this point is 20 above its lower edge, at the far left. The click in
  // goTo is then the coming back.
  await ombrel.page.mouse.click(5, 880)
  await ombrel.goTo(view)
}

test('a recording from the phone becomes a meeting with a summary and photos, and an article becomes a page', async () => {
  const main = ombrel.window()
  await phone.getByLabel('Meeting').selectOption('Harborline pilot: scope, price and start')
  await phone.getByRole('button', { name: 'Send' }).click()
  // Ombrel looks when the user returns, so the recording must have left the phone before that.
  await phone.getByText('On its way.').waitFor()
  await comeBackTo('Meetings')
  const row = main.getByRole('listitem').filter({ hasText: 'Harborline pilot' })
  // These words belong to the summary, so this also waits until it is written.
  await row.getByText('settled the terms').waitFor()
  await row.getByRole('button', { name: 'Harborline pilot' }).click()
  await main.getByRole('article').getByText('Rotterdam').first().waitFor()
  await main.locator('img[src^="data:image/jpeg"]').waitFor()
  await phone.getByText('Your computer has it.').waitFor()

  await phone.getByRole('button', { name: 'Share' }).click()
  await phone.getByText('On its way.').waitFor()
  await comeBackTo('Home')
  await main.getByText('Saved from your iPhone: “Why trucks wait at the gate” is in Knowledge').waitFor()
  await main.getByRole('button', { name: 'Open Knowledge' }).click()
  await main.getByRole('button', { name: 'Why trucks wait at the gate' }).first().click()
  await main.getByText('Most yards have enough docks.').first().waitFor()
})

test('a to-do from the phone is on the pad when the user comes back to the computer', async () => {
  await phone.getByLabel('New to-do').fill('Call the dentist')
  await phone.keyboard.press('Enter')
  // Seen on the phone first, so that it can be found on the return.
  await phone.getByText('Call the dentist').waitFor()
  await comeBackTo('To-dos')
  await ombrel.window().getByText('Call the dentist').waitFor()
})
