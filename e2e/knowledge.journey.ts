// The view "Knowledge": adding documents, finding pages, and editing, renaming and deleting them.

import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { ombrel, useOmbrel } from './journey.ts'

useOmbrel()

/**
 * The path is relative to the home of the test. Missing folders are made, and an existing file is
 * overwritten. The tests use it for documents to add and also to put pages straight into a space,
 * as another program would.
 */
function write(path: string, text: string): string {
  const file = join(ombrel.home, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, text)
  return file
}

test('a document is added, found by its words and by its meaning, and edited', async () => {
  const main = ombrel.window()
  await ombrel.goTo('Knowledge')
  await main.getByRole('button', { name: 'Add', exact: true }).click()
  const offer = write('Harborline.md', 'The budget for the new gates is forty thousand euros.')
  await main.getByLabel('Documents', { exact: true }).setInputFiles(offer)
  await main.getByText('Harborline.md').waitFor()
  await main.getByRole('button', { name: 'Add to Knowledge' }).click()
  const article = main.getByRole('article')
  await article.getByText('forty thousand euros').first().waitFor()
  // The title is read from the page instead of being assumed, and the search result is then
  // recognised by it.
  const title = await article.getByRole('heading', { level: 1 }).innerText()

  const search = main.getByPlaceholder('Search pages & content')
  const hit = main.getByRole('region', { name: 'Search results' }).getByRole('button', { name: title })
  await search.fill('gates')
  await hit.getByText('gates').first().waitFor()
  // These words share none with "The budget for the new gates is forty thousand euros", so a match
  // must come from the meaning.
  await search.fill('how much money')
  await hit.waitFor()
  await search.fill('')

  await main.getByRole('button', { name: 'Edit' }).click()
  const editor = main.getByLabel('Text of the page')
  await editor.fill('The new gates cost fifty thousand euros.')
  // The view is left without saving. The unsaved text must still be in the editor on the return,
  // and Control+Enter then saves it.
  await ombrel.goTo('Home')
  await ombrel.goTo('Knowledge')
  expect(await editor.inputValue()).toBe('The new gates cost fifty thousand euros.')
  await editor.press('Control+Enter')
  await article.getByText('fifty thousand euros').waitFor()
  // Saving takes the editor away, and with it the focus. `and` matches an element that fulfils
  // both conditions, so this waits until the Edit button has the focus.
  await main.getByRole('button', { name: 'Edit' }).and(main.locator(':focus')).waitFor()
  // "fifty" came in with the edit, as the document said "forty". A match shows that the search
  // knows the saved text.
  await search.fill('fifty')
  await main.getByText('1 match').waitFor()
  await search.fill('')
})

test('when several documents are dropped at once, each becomes a page', async () => {
  const main = ombrel.window()
  await ombrel.goTo('Knowledge')
  const heading = main.getByRole('heading', { name: 'Knowledge', exact: true })
  // Files for a drop have to be created inside the page. The handle is made through the heading
  // because it can be used only in the frame where it was created, which is the one that receives
  // the events.
  const dataTransfer = await heading.evaluateHandle(`(() => {
    const files = new DataTransfer()
    for (const name of ['Anchor', 'Buoy', 'Crane']) files.items.add(new File(['The ' + name + ' is new.'], name + '.txt'))
    return files
  })()`)
  await heading.dispatchEvent('dragover', { dataTransfer })
  await heading.dispatchEvent('drop', { dataTransfer })
  // The last of the three documents is open at the end. The list is checked as well, since an open
  // page says nothing about the other two.
  await main.getByRole('article').getByText('The Crane is new.').first().waitFor()
  for (const name of ['Anchor', 'Buoy', 'Crane'])
    await main.getByRole('listitem').filter({ hasText: name }).waitFor()
})

test('renaming a page changes the links to it, and deleting a page needs a confirmation', async () => {
  const { page } = ombrel
  const main = ombrel.window()
  write('.ombrel/wiki/default/wiki/pricing.md', '# Pricing\n\nFlat fee.\n')
  write('.ombrel/wiki/default/wiki/offer.md', '# Offer\n\nSee [[Pricing]] for the fee.\n')
  // The two files were written past the application. Leaving the view and coming back makes it
  // show them.
  await ombrel.goTo('Home')
  await ombrel.goTo('Knowledge')

  const list = main.getByRole('region', { name: 'Pages', exact: true })
  const row = (name: string) => list.getByRole('listitem').filter({ hasText: name })
  await row('Pricing').click({ button: 'right' })
  await main.getByRole('menuitem', { name: 'Rename' }).click()
  await main.getByRole('textbox', { name: /title/i }).fill('Fees 2027')
  await page.keyboard.press('Enter')
  await row('Fees 2027').waitFor()

  await row('Offer').click()
  // The file was written with the link [[Pricing]]. Finding the new title here shows that the
  // renaming has reached the other page, and "Flat fee." shows that the link still leads to the
  // same one.
  await main.getByRole('article').getByRole('link', { name: 'Fees 2027' }).click()
  await main.getByRole('article').getByText('Flat fee.').waitFor()

  await main.getByPlaceholder('Search pages & content').fill('')
  await row('Fees 2027').click({ button: 'right' })
  await main.getByRole('menuitem', { name: 'Delete' }).click()
  await main.getByRole('dialog').getByRole('button', { name: 'Delete', exact: true }).click()
  // The deleted page was the open one, so its place has to become empty. This also gives the list
  // time to change before `count()`, which doesn't wait.
  await main.getByText('Select a page to read it.').waitFor()
  expect(await row('Fees 2027').count()).toBe(0)
})

test('a link to a heading of the same page leads there', async () => {
  const main = ombrel.window()
  // The same heading is linked in both notations, by its text and by its anchor.
  const links = '[[#Terms of payment]], [terms](#terms-of-payment)'
  write(
    '.ombrel/wiki/default/wiki/long.md',
    `# Contract\n\n${links}\n\n${'Text.\n\n'.repeat(90)}## Terms of payment\n`,
  )
  await ombrel.goTo('Home')
  await ombrel.goTo('Knowledge')
  await main.getByRole('button', { name: /^Contract/ }).click()
  const article = main.getByRole('article')
  const heading = article.getByRole('heading', { name: 'Terms of payment' })
  // The names are matched exactly, because "terms" is also a part of "#Terms of payment".
  for (const name of ['#Terms of payment', 'terms']) {
    // The first click has scrolled down to the heading. Without going back up to the links, the
    // second round would begin with the heading already in view and prove nothing.
    await article.getByRole('link', { name, exact: true }).scrollIntoViewIfNeeded()
    // The window is 900 pixels high, so a larger y lies below its lower edge. The 90 paragraphs in
    // between push the heading there.
    expect((await heading.boundingBox())!.y).toBeGreaterThan(900)
    await article.getByRole('link', { name, exact: true }).click()
    await vi.waitFor(async () => expect((await heading.boundingBox())!.y).toBeLessThan(900))
  }
})

test('a word is found in the middle of a long document, whose text is shown as it was given', async () => {
  const main = ombrel.window()
  // Markdown would change these lines: it would number the second item 6 instead of 7, and would
  // take "[Ann]: Hi" for the definition of a link and hide it. The blank lines put the zebra far
  // from both ends.
  const lease = `5. Rent\n7. Notice\n[Ann]: Hi${'\n'.repeat(200)}The zebra may stay.${'\n'.repeat(900)}End`
  write(
    '.ombrel/wiki/default/raw/doc/lease.md',
    `---\ntitle: Lease\nsource: lease.txt\nvia: file\n---\n\n## Full text\n\n${lease}\n`,
  )
  await ombrel.goTo('Home')
  await ombrel.goTo('Knowledge')
  const search = main.getByPlaceholder('Search pages & content')
  await search.fill('zebra')
  await main.getByRole('region', { name: 'Search results' }).getByRole('button', { name: 'Lease' }).click()
  // The found place is marked by a CSS highlight, which adds no element that a locator could find.
  // So the position comes from its first range, and is undefined while there is none, which fails
  // the check and leads to another try.
  const place = `[...(CSS.highlights.get('located') ?? [])][0]?.getBoundingClientRect().top`
  await vi.waitFor(async () => {
    const top = await main.locator('body').evaluate(place)
    // Between 300 and 600 is the middle third of a window 900 pixels high, so the place was
    // scrolled to the middle and not just to an edge.
    expect(top).toBeGreaterThan(300)
    expect(top).toBeLessThan(600)
  })
  expect(await main.getByRole('article').innerText()).toContain('5. Rent\n7. Notice\n[Ann]: Hi\n')
  await search.fill('')
})

test('unsaved text of a page survives a crash, and is merged with what another program has written there', async () => {
  const { page } = ombrel
  const main = ombrel.window()
  const file = write(
    '.ombrel/wiki/default/wiki/kestrel-plan.md',
    '# Kestrel plan\n\nOne.\n\nTwo.\n\nThree.\n',
  )
  // The page names the Kestrel plan without linking it. The mention is turned into a link further
  // down, and the folder `people` makes the page a person in the graph.
  write(
    '.ombrel/wiki/default/wiki/people/ann-lee.md',
    '# Ann Lee\n\nKnows everything about the Kestrel plan.\n',
  )
  write('.ombrel/wiki/default/wiki/standup.md', '# Standup\n\nAnn Lee was there.\n')
  await ombrel.goTo('Home')
  await ombrel.goTo('Knowledge')

  const editor = main.getByLabel('Text of the page')
  const jumpTo = async (title: string) => {
    await page.keyboard.press('Control+o')
    await page.keyboard.type(title)
    // Enter takes what is offered at that moment, so the option must be there first. The heading
    // then tells that the page is open.
    await main.getByRole('option', { name: title }).waitFor()
    await page.keyboard.press('Enter')
    await main.getByRole('heading', { name: title, level: 1 }).waitFor()
  }
  await main.getByRole('button', { name: /^Standup/ }).click()
  await jumpTo('Kestrel plan')
  await main.getByRole('button', { name: 'New tag' }).click()
  await page.keyboard.type('Top Secret')
  await page.keyboard.press('Enter')
  await main.getByText('top-secret').waitFor()
  await main.getByRole('button', { name: 'Edit' }).click()
  // The change is typed but not saved, and the jump to another page closes the editor. From here
  // on, the text exists just as a draft.
  await editor.fill((await editor.inputValue()).replace('Two.', 'Two, typed.'))
  await jumpTo('Standup')
  expect(await editor.count()).toBe(0)

  await ombrel.crash()
  // While Ombrel is down, another paragraph of the file changes. The file is read again instead of
  // being written from the text above, because the new tag has been stored in it since.
  writeFileSync(file, readFileSync(file, 'utf8').replace('Three.', 'Three, written.'))
  await ombrel.start()
  await ombrel.goTo('Knowledge')
  await main.getByRole('button', { name: /^Kestrel plan/ }).click()
  // The editor is open with the draft without a click on "Edit".
  expect(await editor.inputValue()).toContain('Two, typed.')
  await main.getByRole('button', { name: 'Save' }).click()
  await main.getByText('It has both changes now.').waitFor()
  // The draft had "Two, typed." with the old third paragraph, and the file had "Three, written."
  // with the old second one. The whole file is compared, so that neither change, nor the tag, can
  // get lost or appear twice.
  expect(readFileSync(file, 'utf8')).toBe(
    '---\ntags: [top-secret]\n---\n\n# Kestrel plan\n\nOne.\n\nTwo, typed.\n\nThree, written.\n',
  )

  await main.getByRole('button', { name: 'Link the mention in Ann Lee' }).click()
  await main.getByRole('region', { name: 'Mentioned in' }).getByText('the Kestrel plan').waitFor()

  await main.getByRole('radio', { name: 'Graph' }).click()
  const graph = main.getByLabel('Graph of people')
  await graph.press('ArrowRight')
  // The one link is the one just made from the mention. The text is awaited as attached, since it
  // need not be visible.
  await main.getByText('Ann Lee, person, 1 link').waitFor({ state: 'attached' })
  await graph.press('Enter')
  await main.getByRole('heading', { name: 'Ann Lee', level: 1 }).waitFor()
})

test('the user adds a space and writes a page in it, and sees what other programs add there', async () => {
  const { page, home } = ombrel
  const main = ombrel.window()
  await ombrel.goTo('Knowledge')
  await main.getByRole('button', { name: 'New space' }).click()
  await page.keyboard.type('Travel')
  await page.keyboard.press('Enter')
  await main.getByRole('radio', { name: 'travel', checked: true }).waitFor()

  await main.getByRole('button', { name: 'New page' }).first().click()
  await page.keyboard.type('Lisbon')
  await page.keyboard.press('Enter')
  // The keys go to whatever has the focus, so typing before the new editor has it would lose text.
  await main.locator('textarea:focus').waitFor()
  await page.keyboard.type('By train.')
  await main.getByRole('button', { name: 'Save' }).click()
  await main.getByRole('article').getByText('By train.').waitFor()
  // The beginning of the file is left open. What counts is that the typed text ends it, after a
  // blank line and with a single line break.
  expect(readFileSync(join(home, '.ombrel/wiki/travel/wiki/lisbon.md'), 'utf8')).toMatch(/\n\nBy train\.\n$/)

  // A page that another program has written appears as soon as the user comes back to this window.
  write('.ombrel/wiki/travel/wiki/porto.md', '# Porto\n')
  // The views are frames in a larger page. This click lands outside the frame and takes the focus
  // from it, and the click on the heading gives it back, which counts as the return of the user.
  await page.mouse.click(700, 12)
  await main.getByRole('heading', { name: 'Knowledge', level: 1 }).click()
  await main.getByRole('button', { name: /^Porto/ }).waitFor()
})
