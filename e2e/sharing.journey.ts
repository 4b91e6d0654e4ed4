// What goes to other people and comes from them, seen from both sides.

import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Ombrel, startOmbrel } from './ombrel.ts'
import { signIn } from './signing-in.ts'

let ombrel: Ombrel
/** Another person's browser. */
let other: Page

beforeAll(async () => {
  ombrel = await startOmbrel({ conversation: 'none' })
  await signIn(ombrel)
  const folder = join(ombrel.home, '.ombrel/wiki/default/wiki')
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'plan.md'), '# Launch plan\n\nWe ship on **Monday**.\n')
  other = await ombrel.page.context().newPage()
})
afterAll(() => ombrel?.close())

const openKnowledge = () => ombrel.window().getByRole('button', { name: 'Knowledge', exact: true }).click()

test('what a colleague shares comes to Knowledge, and leaves when it is shared no more', async () => {
  const main = ombrel.window()
  await other.goto(`${ombrel.gateway.url}/colleague`)
  await other.getByRole('button', { name: 'Share it' }).click()
  await other.getByText('Shared. Ombrel fetches it').waitFor()
  await openKnowledge()
  const page = main.getByRole('button', { name: /^How we plan a launch/ })
  await page.click()
  await main.getByText('Shared by priya.nair@northpine.example').waitFor()

  await other.getByRole('button', { name: /^Stop sharing/ }).click()
  await other.getByText('Shared no more').waitFor()
  // Ombrel looks again when its window is new.
  await ombrel.page.reload()
  await openKnowledge()
  await main.getByRole('button', { name: /^Launch plan/ }).waitFor()
  await page.waitFor({ state: 'hidden' })
})

test('a page is shared, opened by the link in the e-mail, and closed to everybody again', async () => {
  const main = ombrel.window()
  await openKnowledge()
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
  await other.getByText('We ship on Monday.').waitFor()

  const sharing = main.getByRole('region', { name: 'Sharing' })
  await sharing.getByRole('button', { name: 'Update shared copy' }).click()
  await sharing.getByText(/ann@example.com, Opened/).waitFor()
  await sharing.getByRole('button', { name: 'Stop sharing' }).click()
  await main.getByRole('dialog').getByRole('button', { name: 'Stop sharing' }).click()
  await sharing.waitFor({ state: 'hidden' })
  expect((await other.reload())?.status()).toBe(404)
})

/** Who has got an e-mail about something, one entry for each. */
async function recipientsOf(subject: string): Promise<string[]> {
  await other.goto(`${ombrel.gateway.url}/mail`)
  const rows = other.getByRole('link').filter({ hasText: subject })
  const texts = await rows.getByText(/^To /).allInnerTexts()
  return texts.map((text) => text.replace('To ', '')).sort()
}

test('notes go to those who are shown, unless they are called back within their four seconds', async () => {
  const main = ombrel.window()
  const live = ombrel.window('live')
  await main.getByRole('button', { name: 'Meetings', exact: true }).click()
  await main.getByRole('button', { name: 'Link calendar' }).click()
  await main.getByText('Apple Calendar').first().click()
  await main.getByRole('button', { name: 'Join & record' }).first().waitFor()

  await ombrel.page.keyboard.press('Control+m')
  await ombrel.window('consent').getByRole('button', { name: 'told them' }).click()
  await main.getByText('Recording now').waitFor()
  await ombrel.daemon().say('We offer the pilot for sixteen thousand euros. '.repeat(4), 'Tomas Berg')
  // The calendar tells which of its events this is, and who was invited.
  const meetings = join(ombrel.home, '.ombrel', 'data', 'note-taking')
  const files = () => readdirSync(meetings, { recursive: true }).join()
  await vi.waitFor(() => expect(files()).toContain('invite.json'), 30_000)
  await live.getByRole('button', { name: 'End', exact: true }).click()

  const card = live.getByRole('region', { name: 'Send the notes' })
  await card.getByText('Priya Nair').waitFor()
  await main.getByRole('button', { name: /^Harborline pilot/ }).click()
  await main.getByRole('button', { name: 'Review & send' }).click()
  await main.getByRole('button', { name: 'Send to 2 people' }).waitFor()
  await card.getByRole('button', { name: 'Send to 2 people' }).click()
  // Every window that shows the meeting follows the send, and can call it back.
  await main.getByRole('button', { name: 'Undo' }).dispatchEvent('click')
  await card.getByRole('button', { name: 'Remove Priya Nair' }).click()
  await card.getByRole('button', { name: 'Change' }).click()
  await card.getByRole('checkbox', { name: 'Send me a copy' }).uncheck()
  await card.getByLabel('A note').fill('Thanks, Tomas.')
  await card.getByRole('button', { name: 'Send to 1 person' }).click()
  await card.getByText('Sent to Tomas').waitFor()
  await main.getByText('Who has it').waitFor()
  await main.getByRole('dialog').getByRole('button', { name: 'Close' }).first().click()

  expect(await recipientsOf('Harborline pilot')).toEqual(['tomas.berg@northpine.example'])
  await other.getByRole('link', { name: /Harborline pilot/ }).click()
  await other.getByText('Thanks, Tomas.').waitFor()
  await other.getByText('We offer the pilot for sixteen thousand euros').first().waitFor()
})
