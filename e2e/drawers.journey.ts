// The drawers beside the chat: "Memory" with what Ombrel remembers, and "Scheduled" with its tasks.

import { appendFile, mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { button, ombrel, useOmbrel } from './journey.ts'

useOmbrel()

/**
 * The text matches as a substring, ignoring case, and is looked up afresh on each use. It finds
 * nothing once the drawer is closed, and an action fails if two items match, hence the distinctive
 * words.
 */
const row = (text: string) =>
  ombrel.window().getByRole('dialog').getByRole('listitem').filter({ hasText: text })

/**
 * Goes to the chat first, so it works from whatever page is showing, including just after a
 * restart.
 */
async function open(drawer: string): Promise<void> {
  await button('Chat').click()
  await button(drawer).click()
}

test('a corrected memory is saved when its editor closes, and a deleted one can be restored', async () => {
  const { page } = ombrel
  const main = ombrel.window()
  await open('Memory')
  await main.getByText('Tell Ombrel about yourself').click()
  await page.keyboard.type('I have a sister in Porto')
  await page.keyboard.press('Enter')
  await row('sister in Porto').getByRole('button').first().click()
  await button('Edit').click()
  // Selects the old sentence so that typing replaces it; otherwise the new one would be added to
  // it.
  await page.keyboard.press('ControlOrMeta+A')
  await page.keyboard.type('I have a sister in Braga')
  // The first Escape leads back to the list, the second one closes the drawer.
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  // No button saves the correction here, so this message is the sign that quitting may follow.
  await main.getByText('Saved').waitFor()

  // After a restart the list can't come from what the window still held, so finding Braga proves
  // that it was stored.
  await ombrel.quit()
  await ombrel.start()
  await open('Memory')
  await row('sister in Braga').getByRole('button', { name: 'Delete' }).focus()
  await page.keyboard.press('Enter')
  await row('sister in Braga').waitFor({ state: 'detached' })
  await button('Undo').click()
  await row('sister in Braga').waitFor()
  await page.keyboard.press('Escape')
})

test('undoing a deletion does not disturb the editor of another memory, and typed text survives a crash', async () => {
  const { page } = ombrel
  const main = ombrel.window()
  await open('Memory')
  for (const sentence of ['Plays the cello', 'Hates parsley']) {
    await main.getByPlaceholder('Tell Ombrel something').fill(sentence)
    await page.keyboard.press('Enter')
    await row(sentence).waitFor()
  }
  await row('cello').hover()
  await row('cello').getByRole('button', { name: 'Delete' }).click()
  await row('parsley').getByRole('button').first().click()
  await button('Edit').click()
  await page.keyboard.type(' and dill')
  // Nothing clicks back into the editor after this, so the next keys arrive only if it has kept or
  // regained the focus. The text grows from "Hates parsley" to "Hates parsley and dill" to "Hates
  // parsley and dill too".
  await button('Undo').click()
  await page.keyboard.type(' too')

  // Save has not been pressed yet, so what appears after the restart is the unsaved draft.
  await ombrel.crash()
  await ombrel.start()
  await open('Memory')
  await main.getByText('Hates parsley and dill too').waitFor()
  await button('Save').click()
  await button('Back').click()
  await row('cello').waitFor()
  await page.keyboard.press('Escape')
})

test('what was tidied up at night can be brought back', async () => {
  const memory = join(ombrel.home, '.ombrel/memory')
  const tidied = { tea: 'Oolong in the afternoon, no sugar', desk: '喜欢靠窗的座位' }
  // Each deletion takes two parts: the old page in a folder of its name, and a line in the list of
  // changes. Two names give the count (2), and bringing one back leaves (1).
  for (const [name, description] of Object.entries(tidied)) {
    await mkdir(join(memory, '.history', name), { recursive: true })
    const page = `---\ndescription: ${description}\n---\n\n${description}.\n`
    await writeFile(join(memory, '.history', name, '2026-11-02T03-00-00-000.md'), page)
    await appendFile(join(memory, '.history/CHANGES.md'), `- 2026-11-02 03:00 delete ${name} (gardener)\n`)
  }
  await open('Memory')
  await button('Tidied up at night (2)').click()
  await row('Oolong').getByRole('button', { name: 'Bring back' }).click()
  await button('Tidied up at night (1)').waitFor()
  // A row with "Delete" instead of "Bring back" is an ordinary memory again.
  await row('Oolong').getByRole('button', { name: 'Delete' }).waitFor()
  await ombrel.page.keyboard.press('Escape')
})

test('a monthly task stays monthly when only its name is changed', async () => {
  const { page } = ombrel
  await open('Scheduled')
  const monthly = { kind: 'monthly', hh: 9, mm: 0, day: 1 }
  // The expression runs inside the window as text, so the task is written into it as JSON.
  await ombrel
    .window()
    .locator('body')
    .evaluate(`ombrel.bot.scheduleCreate(${JSON.stringify({ title: 'Pay rent', spec: monthly })})`)
  await row('Pay rent').getByRole('button').first().click()
  await ombrel.window().getByLabel('Name').fill('Pay the rent')
  await page.keyboard.press('Enter')
  await row('Pay the rent').getByText('monthly').waitFor()
  const specs = `ombrel.bot.schedules().then((all) => all.find(({ title }) => title === 'Pay the rent').spec)`
  // Compares the whole schedule, because the label "monthly" would still be right if the day or
  // the hour had changed.
  expect(await ombrel.window().locator('body').evaluate(specs)).toEqual(monthly)
})
