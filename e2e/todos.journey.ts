// To-dos, reminders and routines: adding, changing, deleting and finishing them, on every screen that shows them.

import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { makeMeetings } from '../scripts/bench/make-meetings.ts'
import { timeOfDay } from '../src/shared/dates/day-labels.ts'
import { localDateStamp } from '../src/shared/text.ts'
import { ombrel, row, useOmbrel } from './journey.ts'

const MINUTE_MS = 60_000

useOmbrel({ hasLateClock: true })

/** Sets the clocks of the core and of the page back by five minutes. */
async function setClocksBack(): Promise<void> {
  ombrel.setClockBack()
  await ombrel
    .window()
    .locator('body')
    .evaluate(() => {
      const { now } = Date
      Date.now = () => now() - 5 * 60_000
    })
}

test('a deleted reminder can be restored and then rings, and a paused routine stays paused until it is resumed', async () => {
  const { page } = ombrel
  const main = ombrel.window()
  await setClocksBack()
  await ombrel.goTo('To-dos')

  await main.getByRole('button', { name: 'Add a reminder' }).click()
  await page.keyboard.type('Call Lena')
  const due = new Date(Date.now() - 3 * MINUTE_MS)
  await main.getByLabel('Date').fill(localDateStamp(due))
  await main.getByLabel('Time').fill(timeOfDay(due))
  await page.keyboard.press('Enter')
  await row('Call Lena').getByRole('button', { name: 'Delete' }).focus()
  await page.keyboard.press('Enter')
  await row('Call Lena').waitFor({ state: 'detached' })
  await main.getByRole('button', { name: 'Undo' }).click()
  await row('Call Lena').getByText(timeOfDay(due)).waitFor()

  await main.getByRole('button', { name: 'Add a routine' }).click()
  await page.keyboard.type('喝水')
  await page.keyboard.press('Enter')
  await row('喝水').getByText('daily 09:00 · next').waitFor()
  await row('喝水').getByRole('button', { name: '喝水' }).first().click()
  await main.getByRole('combobox', { name: 'Repeat' }).click()
  await main.getByRole('option', { name: 'Every month' }).click()
  await main.getByRole('combobox', { name: 'Day of the month' }).click()
  await main.getByRole('option', { name: 'on the last day' }).click()
  await main.getByRole('button', { name: 'Save' }).click()
  await row('喝水').getByText('last day 09:00 monthly · next').waitFor()
  await row('Morning brief').getByRole('button', { name: 'Delete' }).focus()
  await page.keyboard.press('Enter')
  // The focus goes to the next row as a whole, and not to its button "Delete", which another Enter would press.
  await main.locator('li:focus').waitFor()
  ombrel.skipFiveMinutes()
  // The core notices the new time when a task changes, so one is paused here.
  await row('喝水').getByRole('button', { name: 'Pause' }).click()
  await ombrel
    .window('banner')
    .getByText(/^Late reminder, due .*: Call Lena$/)
    .waitFor()
  await row('Call Lena').waitFor({ state: 'detached' })

  await main.getByTitle('Add a sticky note').click()
  await page.keyboard.type('Call home')
  await page.keyboard.press('Enter')
  await main.getByRole('article').getByText('Call home').click()
  const editor = main.getByRole('textbox', { name: 'Edit the note' })
  await editor.pressSequentially(' on Sunday')

  await ombrel.quit()
  await ombrel.start()
  // Home shows the note, too.
  expect(await editor.inputValue()).toBe('Call home on Sunday')
  await ombrel.goTo('To-dos')
  await main.getByRole('article').getByText('Call home on Sunday').waitFor()
  await row('喝水').getByText('last day 09:00 monthly · paused').waitFor()
  expect(await row('Call Lena').count()).toBe(0)
  await row('喝水').getByRole('button', { name: 'Resume' }).click()
  await row('喝水').getByText('last day 09:00 monthly · next').waitFor()
})

test('what was typed in a task is still there after something has led to another place', async () => {
  const main = ombrel.window()
  const edit = () => row('喝水').getByRole('button', { name: '喝水' }).first().click()
  const what = main.getByRole('textbox', { name: 'What to do' })
  await edit()
  await what.fill('喝两杯水')
  await main.locator('body').evaluate("ombrel.win.openMeeting('a')")
  await main.getByText('Meeting not found').waitFor()
  await ombrel.goTo('To-dos')
  await edit()
  expect(await what.inputValue()).toBe('喝两杯水')
  await main.getByRole('button', { name: 'Cancel' }).click()
})

test('when the to-do for a promise from a meeting is done, the promise is done on all screens', async () => {
  const main = ombrel.window()
  const promise = 'Agree on the date of the migration'
  holdMeeting()
  await ombrel.goTo('Home')
  const commitments = main.getByRole('region', { name: 'Commitments' })
  await commitments.getByText(promise).click()

  const item = main.getByRole('article').getByRole('listitem').filter({ hasText: promise })
  await item.getByRole('button', { name: '+ To-do' }).click()
  await item.getByText('In To-dos').waitFor()
  await ombrel.goTo('Home')
  const note = main.getByRole('region', { name: 'Pad' }).getByRole('article').filter({ hasText: promise })
  await note.hover()
  await note.getByRole('button', { name: 'Done' }).click()
  await note.waitFor({ state: 'detached' })
  await commitments.getByText('sends the new numbers').waitFor()
  expect(await commitments.getByText(promise).count()).toBe(0)

  await ombrel.goTo('To-dos')
  await note.getByRole('button', { name: 'Not done after all' }).waitFor()
  await ombrel.goTo('Home')
  await commitments.getByText('sends the new numbers').click()
  await item.getByTitle('Mark as not done').waitFor()
})

/**
 * Stores a meeting with a summary that began an hour ago, when this machine still had a version in which each action item counted as
 * a commitment.
 */
function holdMeeting(): void {
  const settings = join(ombrel.home, '.ombrel', 'desktop-settings.json')
  const stored = JSON.parse(readFileSync(settings, 'utf8'))
  writeFileSync(settings, JSON.stringify({ ...stored, actionPickSince: Date.now() }))
  const [id] = makeMeetings(ombrel.home, 1)
  const file = join(ombrel.home, '.ombrel', 'data', 'note-taking', id!, 'session.json')
  const session = JSON.parse(readFileSync(file, 'utf8'))
  const startedAt = new Date(Date.now() - 60 * MINUTE_MS).toISOString()
  writeFileSync(file, JSON.stringify({ ...session, started_at: startedAt }))
}
