// Knowledge: what comes in, how it is found again, and how it is put right.

import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Ombrel, startOmbrel } from './ombrel.ts'
import { signIn } from './signing-in.ts'

let ombrel: Ombrel

beforeAll(async () => {
  ombrel = await startOmbrel({ conversation: 'none' })
  await signIn(ombrel)
})
afterAll(() => ombrel?.close())

function write(path: string, text: string): string {
  const file = join(ombrel.home, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, text)
  return file
}

const goTo = (view: string) => ombrel.window().getByRole('button', { name: view, exact: true }).click()

test('a document is added, found by its words and by what it means, and corrected', async () => {
  const main = ombrel.window()
  await goTo('Knowledge')
  await main.getByRole('button', { name: 'Add', exact: true }).click()
  const offer = write('Harborline.md', 'The budget for the new gates is forty thousand euros.')
  await main.getByLabel('Document', { exact: true }).setInputFiles(offer)
  await main.getByText('Harborline.md').waitFor()
  await main.getByRole('button', { name: 'Add to Knowledge' }).click()
  const article = main.getByRole('article')
  await article.getByText('forty thousand euros').first().waitFor()
  const title = await article.getByRole('heading', { level: 1 }).innerText()

  const search = main.getByPlaceholder('Search pages & content')
  const hit = main.getByRole('region', { name: 'Search results' }).getByRole('button', { name: title })
  await search.fill('gates')
  await hit.getByText('gates').first().waitFor()
  await search.fill('how much money')
  await hit.waitFor()
  await search.fill('')

  await main.getByRole('button', { name: 'Edit' }).click()
  const editor = main.getByLabel('Text of the page')
  await editor.fill('The new gates cost fifty thousand euros.')
  await goTo('Home')
  await goTo('Knowledge')
  expect(await editor.inputValue()).toBe('The new gates cost fifty thousand euros.')
  await main.getByRole('button', { name: 'Save' }).click()
  await article.getByText('fifty thousand euros').waitFor()
  await search.fill('fifty')
  await main.getByText('1 match').waitFor()
  await search.fill('')
})

test('a page gets a new name in its row, also for those that link to it, and goes only when that is confirmed', async () => {
  const { page } = ombrel
  const main = ombrel.window()
  write('.ombrel/wiki/default/wiki/pricing.md', '# Pricing\n\nFlat fee.\n')
  write('.ombrel/wiki/default/wiki/offer.md', '# Offer\n\nSee [[Pricing]] for the fee.\n')
  await goTo('Home')
  await goTo('Knowledge')

  const list = main.getByRole('region', { name: 'Pages', exact: true })
  const row = (name: string) => list.getByRole('listitem').filter({ hasText: name })
  await row('Pricing').click({ button: 'right' })
  await main.getByRole('menuitem', { name: 'Rename' }).click()
  await main.getByRole('textbox', { name: /title/i }).fill('Fees 2027')
  await page.keyboard.press('Enter')
  await row('Fees 2027').waitFor()

  await row('Offer').click()
  await main.getByRole('article').getByRole('link', { name: 'Fees 2027' }).click()
  await main
    .getByRole('region', { name: 'Search results' })
    .getByRole('button', { name: /^Fees 2027/ })
    .click()
  await main.getByRole('article').getByText('Flat fee.').waitFor()

  await main.getByPlaceholder('Search pages & content').fill('')
  await row('Fees 2027').click({ button: 'right' })
  await main.getByRole('menuitem', { name: 'Delete' }).click()
  await main.getByRole('dialog').getByRole('button', { name: 'Delete', exact: true }).click()
  await main.getByText('Select a page to read it.').waitFor()
  expect(await row('Fees 2027').count()).toBe(0)
})
