// What the assistant does for the user: answer from meetings, set reminders, save snaps, and ask before it changes something
// important.

import { beforeAll, expect, test } from 'vitest'
import { makeMeetings } from '../scripts/bench/make-meetings.ts'
import { ombrel, row, say, useOmbrel } from './journey.ts'

// This has to stay above the next hook, which needs the home folder of a started Ombrel.
useOmbrel()
beforeAll(async () => {
  makeMeetings(ombrel.home, 1)
})

test('the assistant answers a question from a meeting, and sets a reminder that then appears in To-dos', async () => {
  await ombrel.goTo('Chat')
  await say('What did we decide in the design sync?')
  // getByText also matches a part of a text, so the quotation may break off in the middle of a
  // word.
  await row('From “Design sync 0”').getByText('I think we should move the beta by a wee').waitFor()
  await say('remind me to pay the rent')
  await row('When should I remind you?')
    .getByRole('button', { name: /^Tomorrow at 9:00/ })
    .click()
  await row('Reminder set: “Pay the rent”').waitFor()
  // The reminder stays in the to-dos, and the last test expects it among the open ends.
  await ombrel.goTo('To-dos')
  await row('Pay the rent').getByText('09:00').waitFor()
})

test('a snap of the screen can be saved to Knowledge', async () => {
  const { page } = ombrel
  await page.keyboard.press('Control+s')
  await page.getByRole('dialog', { name: 'Picture of the screen' }).waitFor()
  await page.keyboard.press('Enter')
  await ombrel.window('snap').getByRole('button', { name: 'Knowledge' }).click()
  await row('Saved to Knowledge, with the picture').waitFor()
})

test('the assistant changes the summary of a meeting only after the user has agreed', async () => {
  const main = ombrel.window()
  const yes = main.getByRole('button', { name: 'Replace the summary of a meeting' })
  const summary = 'We start in May.'
  await say('Change the summary of the design sync to: Nobody came.')
  await yes.waitFor()
  await say('No, leave it')
  // The first request has to be gone before the second is made. Otherwise the click below could
  // agree to the refused one.
  await yes.waitFor({ state: 'detached' })
  await say(`Change the summary of the design sync to: ${summary}`)
  await yes.click()
  await row('has its new summary').waitFor()

  await ombrel.goTo('Meetings')
  await main.getByText('Design sync 0').first().click()
  await main.getByRole('article').getByText(summary).waitFor()
  // count() doesn't wait, so it comes after the new summary is visible; before that, zero would
  // prove nothing.
  expect(await main.getByText('Nobody came.').count()).toBe(0)
})

test('a scheduled task runs while the chat is closed, and its result can be read in the chat', async () => {
  // Leaving the chat first makes the result arrive while it is closed, so it has to be announced
  // in the banner.
  await ombrel.goTo('Home')
  // The text runs in the page, where "ombrel" is the bridge of the window and not the object
  // imported above. The task falls due 1.5 seconds after that moment.
  await ombrel
    .window()
    .locator('body')
    .evaluate(
      `ombrel.bot.scheduleCreate({ title: 'Open ends', instruction: 'Tell me what is still open', spec: { kind: 'once', at: Date.now() + 1500 } })`,
    )
  const banner = ombrel.window('banner')
  await banner.getByText('Still open').waitFor()
  await banner.getByRole('button', { name: 'Open in Chat' }).click()
  await row('⏰ Open ends').waitFor()
  await row('Still open:').last().getByText('Pay the rent').waitFor()
})
