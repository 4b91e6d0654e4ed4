// Sharing pages with other people, and getting pages from them. A second browser page plays the other person.

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { ombrel, useOmbrel } from './journey.ts'

/** The browser page of the other person. */
let other: Page
// The tests run in this order on one Ombrel. The second stops sharing "Launch plan" but leaves it
// open, and the third clicks Share there without going anywhere first.
useOmbrel()
// This needs the home folder and the browser page of Ombrel, so it is registered after
// useOmbrel().
beforeAll(async () => {
  const folder = join(ombrel.home, '.ombrel/wiki/default/wiki')
  mkdirSync(folder, { recursive: true })
  // The tests look for "Launch plan", so the page goes by its heading and not by the name of its
  // file.
  writeFileSync(join(folder, 'plan.md'), '# Launch plan\n\nWe ship on **Monday**.\n')
  // A page in the same browser context is another tab beside Ombrel, which is why later tests
  // bring Ombrel to the front.
  other = await ombrel.page.context().newPage()
})

test('a page that a colleague shares appears in Knowledge, and disappears when they stop sharing it', async () => {
  const main = ombrel.window()
  await other.goto(`${ombrel.gateway.url}/colleague`)
  await other.getByRole('button', { name: 'Share it' }).click()
  await other.getByText('Shared. Ombrel fetches it').waitFor()
  await ombrel.goTo('Knowledge')
  // A locator is looked up anew at each use, so the same one serves after the reload to see that
  // the page is gone.
  const page = main.getByRole('button', { name: /^How we plan a launch/ })
  await page.click()
  await main.getByText('Shared by priya.nair@northpine.example').waitFor()

  await other.getByRole('button', { name: /^Stop sharing/ }).click()
  await other.getByText('Shared no more').waitFor()
  // Ombrel looks for shared pages when its window loads.
  await ombrel.page.reload()
  await ombrel.goTo('Knowledge')
  // The user's own page shows that the list has loaded. Without this wait, the shared page would
  // also count as hidden while the list is still empty.
  await main.getByRole('button', { name: /^Launch plan/ }).waitFor()
  await page.waitFor({ state: 'hidden' })
})

test('the other person opens a shared page with the link in the email, until the user stops sharing it', async () => {
  const main = ombrel.window()
  // A browser slows down a page that is hidden behind another tab.
  await ombrel.page.bringToFront()
  await ombrel.goTo('Knowledge')
  await main
    .getByRole('button', { name: /^Launch plan/ })
    .first()
    .click()
  await main.getByRole('button', { name: 'Share', exact: true }).click()
  const dialog = main.getByRole('dialog')
  await dialog.getByLabel('Send to').fill('ann@example.com')
  await dialog.getByRole('button', { name: 'Send', exact: true }).click()
  await dialog.getByRole('button', { name: 'Done' }).click()

  await other.goto(`${ombrel.gateway.url}/mail`)
  await other.getByRole('link', { name: /“Launch plan”/ }).click()
  await other.getByRole('link', { name: 'Open it' }).click()
  // The asterisks around "Monday" are gone, so the other person sees the formatted page and not
  // its source.
  await other.getByText('We ship on Monday.').waitFor()

  await ombrel.page.bringToFront()
  const sharing = main.getByRole('region', { name: 'Sharing' })
  await sharing.getByRole('button', { name: 'Update shared copy' }).click()
  // The other person has followed the link from the email by now, and the user can see that here.
  await sharing.getByText(/ann@example.com, Opened/).waitFor()
  await sharing.getByRole('button', { name: 'Stop sharing' }).click()
  // The button in the dialog has the same name as the one that opened it, so the search is limited
  // to the dialog.
  await main.getByRole('dialog').getByRole('button', { name: 'Stop sharing' }).click()
  await sharing.waitFor({ state: 'hidden' })
  // reload() returns the response of the server. The link itself has to stop working, not just the
  // display in Ombrel.
  expect((await other.reload())?.status()).toBe(404)
})

test('the user can stop sharing a page that they have already deleted', async () => {
  const main = ombrel.window()
  await ombrel.page.bringToFront()
  await main.getByRole('button', { name: 'Share', exact: true }).click()
  // This stands for whichever dialog is open: first the one for sharing, later the one for
  // deleting.
  const dialog = main.getByRole('dialog')
  await dialog.getByLabel('Send to').fill('ben@example.com')
  await dialog.getByRole('button', { name: 'Send', exact: true }).click()
  await dialog.getByRole('button', { name: 'Done' }).click()
  await main
    .getByRole('button', { name: /^Launch plan/ })
    .first()
    .click({ button: 'right' })
  await main.getByRole('menuitem', { name: 'Delete' }).click()
  // The click takes this choice off: the page is deleted but stays shared, which is why Settings
  // still lists it below.
  await dialog.getByText('Stop sharing it too').click()
  await dialog.getByRole('button', { name: 'Delete' }).click()
  await dialog.waitFor({ state: 'hidden' })

  await ombrel.goTo('Settings')
  const shared = main.getByRole('region', { name: 'What others have from you' })
  await shared.getByRole('button', { name: 'Stop sharing “Launch plan”' }).click()
  await shared.getByRole('button', { name: 'Yes, stop' }).click()
  // The whole region goes away with its last entry. That works because the test before has ended
  // its own sharing.
  await shared.waitFor({ state: 'hidden' })
})
