// Sending the notes of a meeting to its participants: they are sent once, or not at all when the user or a crash interrupts that.

import { expect, test } from 'vitest'
import { ombrel, useOmbrel } from './journey.ts'

useOmbrel({ conversation: '1-harborline-pilot', pace: 40 })

/** Returns the emails that were sent, each as its recipient and subject. */
async function mail(): Promise<string[][]> {
  const page = await (await fetch(`${ombrel.gateway.url}/mail`)).text()
  return [...page.matchAll(/>([^<>]+)<small>To ([^<]+)/g)].map(([, subject, to]) => [to!, subject!]).sort()
}

test('sending notes can be undone, and after a quit or a crash they are not sent without the user', async () => {
  const { page } = ombrel
  const main = ombrel.window()
  const live = ombrel.window('live')
  await main.getByRole('button', { name: 'Meetings', exact: true }).click()
  await main.getByRole('button', { name: 'Link calendar' }).click()
  await main.getByText('Apple Calendar').first().click()
  await main.getByRole('button', { name: 'Join & record' }).first().waitFor()
  await page.keyboard.press('Control+m')
  await ombrel.window('consent').getByRole('button', { name: 'told them' }).click()
  // The meeting got its name from the event in the calendar.
  const row = main.getByRole('listitem').filter({ hasText: 'Harborline pilot' })
  await row.waitFor()
  await live.getByText('Gdansk').first().waitFor()
  await live.getByRole('button', { name: 'End', exact: true }).click()

  async function review() {
    await main.getByRole('button', { name: 'Meetings', exact: true }).click()
    await row.getByRole('button', { name: 'Harborline pilot' }).click()
    await main.getByRole('button', { name: 'Review & send' }).click()
  }
  const sendFromPage = () => main.getByRole('button', { name: 'Send to 2 people' }).click()

  const send = live.getByRole('button', { name: 'Send to 2 people' })
  await send.waitFor()
  await review()
  await send.click()
  // The notes were sent from the live window. The main window can undo that too.
  await main.getByRole('button', { name: 'Undo' }).click()
  await send.click()
  const end = ombrel.quit()
  await page.getByRole('button', { name: "Don't send" }).click()
  await end

  await ombrel.start()
  await review()
  await sendFromPage()
  await main.getByRole('button', { name: 'Undo' }).waitFor()
  await ombrel.crash()
  await ombrel.start()
  await main.getByRole('button', { name: 'Chat', exact: true }).click()
  await main.getByText(/went out, so nobody got them/).waitFor()
  expect(await mail()).toEqual([])

  await review()
  await main.getByRole('combobox', { name: 'Email in' }).click()
  await main.getByRole('option', { name: '中文' }).click()
  await main.getByRole('button', { name: 'Remove Priya Nair' }).click()
  // Each comma adds an address, and the next one can be typed at once.
  await main.getByRole('button', { name: 'Add', exact: true }).click()
  await page.keyboard.type('bo@kite.example, eva@kite.example,uli@kite.example')
  await main.getByRole('button', { name: 'Send to 4 people' }).click()
  await main.getByText('Shared with Tomas').waitFor()
  // The stand-in for the language model can't translate, so the subject says "not translated".
  const subject = '会议纪要: Harborline pilot: scope, price and start（未翻译）'
  expect(await mail()).toEqual([
    ['bo@kite.example', subject],
    ['eva@kite.example', subject],
    ['maya@northpine.example', subject],
    ['tomas.berg@northpine.example', subject],
    ['uli@kite.example', subject],
  ])
})
