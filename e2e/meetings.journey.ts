// A meeting from its set-up to its place in the list.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Ombrel, signIn, startOmbrel } from './ombrel.ts'

let ombrel: Ombrel

beforeAll(async () => {
  ombrel = await startOmbrel({ pace: 60 })
  await signIn(ombrel)
})
afterAll(() => ombrel?.close())

test('a meeting that was set up is recorded, summarised, found by its words, and deleted', async () => {
  const main = ombrel.window()
  await main.getByRole('button', { name: 'Meetings', exact: true }).click()
  await main.getByRole('button', { name: 'Start meeting notes' }).first().click()
  const title = main.getByPlaceholder('Untitled meeting')
  await title.fill('Harborline pilot: scope, price and start')
  await title.press('Enter')
  await ombrel.window('consent').getByRole('button', { name: 'told them' }).click()
  await title.waitFor({ state: 'hidden' })

  await ombrel.window('live').getByText('weekly report').first().waitFor()
  // The live window lies over the button.
  await main.getByRole('button', { name: 'Stop recording' }).dispatchEvent('click')
  const row = main.getByRole('listitem').filter({ hasText: 'Harborline pilot' })
  const withoutSummary = row.getByText('no summary yet')
  await withoutSummary.waitFor()
  await withoutSummary.waitFor({ state: 'hidden' })

  await main.getByPlaceholder('Search title, people, transcript…').fill('nobody reads')
  await row.getByText('Nobody reads weekly reports').waitFor()

  await row.getByRole('button', { name: 'Delete meeting' }).dispatchEvent('click')
  await main.getByRole('button', { name: 'Delete', exact: true }).dispatchEvent('click')
  await main.getByText('No meetings yet.').waitFor()
  expect(await row.count()).toBe(0)
})
