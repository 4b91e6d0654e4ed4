// Reminders: they show a notice when they are due or, if Ombrel was closed then, after the next start.

import { expect, test } from 'vitest'
import { ombrel, useOmbrel } from './journey.ts'

// Sets reminders a second or two ahead and follows them from the banner to the chat. The chat
// keeps what has rung, so the last check also counts the reminders of the first test.
useOmbrel()

/**
 * The ombrel in the string is the object in the main window, not the one imported here. The title
 * stands between single quotes and so can't contain one.
 */
const remindIn = (seconds: number, title: string) =>
  ombrel
    .window()
    .locator('body')
    .evaluate(
      `ombrel.bot.scheduleCreate({ title: '${title}', spec: { kind: 'once', at: Date.now() + ${seconds * 1000} } })`,
    )

test('two reminders at the same moment are both shown, and a click opens the chat, which lists them', async () => {
  const banner = ombrel.window('banner')
  await remindIn(2, 'Water the plants')
  await remindIn(2, 'Call Lena')
  await banner.getByText('Reminder: Call Lena').waitFor()
  // The second click must not dismiss the other reminder, which takes the place of this one.
  await banner.getByRole('button', { name: 'Dismiss' }).dblclick()
  await banner.getByText('Reminder: Water the plants').waitFor()
  await banner.getByRole('button', { name: 'Open' }).click()
  await ombrel.window().getByText('⏰ Call Lena').waitFor()
})

test('a reminder that was missed while Ombrel was closed is shown once, after the next start', async () => {
  const banner = ombrel.window('banner')
  await remindIn(1, 'Pay the rent')
  await ombrel.quit()
  await ombrel.start()
  await banner.getByText('Reminder: Pay the rent').waitFor()
  await ombrel.crash()
  await ombrel.start()
  // Marks the end of the wait: if the rent were announced again after the crash, the list below
  // would show it twice.
  await remindIn(1, 'Buy milk')
  await banner.getByText('Reminder: Buy milk').waitFor()
  const rung = `ombrel.bot.history().then((rows) => rows.filter(({ role }) => role === 'system').map(({ content }) => content))`
  expect(await ombrel.window().locator('body').evaluate(rung)).toEqual([
    '⏰ Water the plants',
    '⏰ Call Lena',
    '⏰ Pay the rent',
    '⏰ Buy milk',
  ])
})
