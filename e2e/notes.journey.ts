// The notes of a meeting go to those who were invited, once, whatever happens while they are on their way.

import { expect, test } from 'vitest'
import { ombrel, useOmbrel } from './journey.ts'

useOmbrel({ conversation: '1-harborline-pilot', pace: 40 })

/** The e-mails that people got, each with its subject. */
async function mail(): Promise<string[][]> {
  const page = await (await fetch(`${ombrel.gateway.url}/mail`)).text()
  return [...page.matchAll(/>([^<>]+)<small>To ([^<]+)/g)].map(([, subject, to]) => [to!, subject!]).sort()
}

test('notes can be called back and outlive a quit and a crash without going out unseen or twice', async () => {
  const { page } = ombrel
  const main = ombrel.window()
  const live = ombrel.window('live')
  await main.getByRole('button', { name: 'Meetings', exact: true }).click()
  await main.getByRole('button', { name: 'Link calendar' }).click()
  await main.getByText('Apple Calendar').first().click()
  await main.getByRole('button', { name: 'Join & record' }).first().waitFor()
  await page.keyboard.press('Control+m')
  await ombrel.window('consent').getByRole('button', { name: 'told them' }).click()
  // Nobody named it: it is the event of this hour.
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
  // Each window that shows the meeting can call them back.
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
  await main.getByText('中文').click()
  await main.getByRole('button', { name: 'Remove Priya Nair' }).click()
  await main.getByRole('button', { name: 'Send to 1 person' }).click()
  await main.getByText('Shared with Tomas').waitFor()
  // The model that stands in knows no Chinese, and says so.
  const subject = '会议纪要: Harborline pilot: scope, price and start（未翻译）'
  expect(await mail()).toEqual([
    ['maya@northpine.example', subject],
    ['tomas.berg@northpine.example', subject],
  ])
})
