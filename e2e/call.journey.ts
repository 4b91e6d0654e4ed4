// A call that Ombrel notices by itself, from the offer to the minutes.

import { afterAll, beforeAll, test } from 'vitest'
import { type Ombrel, startOmbrel } from './ombrel.ts'
import { signIn } from './signing-in.ts'

let ombrel: Ombrel

beforeAll(async () => {
  ombrel = await startOmbrel({ conversation: '1-harborline-pilot' })
  await signIn(ombrel)
})
afterAll(() => ombrel?.close())

test('a call that begins is noticed, one click records it, and what its screen shows is in the minutes', async () => {
  const phone = await ombrel.page.context().newPage()
  await phone.goto(`${ombrel.gateway.url}/call`)
  await phone.getByRole('button', { name: 'Start a Zoom call' }).click()
  await phone.getByRole('button', { name: 'Hang up' }).waitFor()
  await phone.close()
  await ombrel.window('banner').getByText('Zoom call detected').waitFor()
  await ombrel.window('banner').getByRole('button', { name: 'Start' }).click()
  await ombrel.window('consent').getByRole('button', { name: 'told them' }).click()

  const live = ombrel.window('live')
  await live.getByText(/Zoom Meeting · \d/).waitFor()
  await live.getByRole('switch', { name: 'Read the shared screen', checked: true }).click()
  await live.getByRole('switch', { name: 'Read the shared screen', checked: false }).waitFor()
  await live.getByRole('button', { name: 'End', exact: true }).click()
  await live.getByText('Ines Moreau').waitFor()
  await live.getByRole('button', { name: 'Save & close' }).click()
  const main = ombrel.window()
  await main.getByRole('button', { name: 'Meetings', exact: true }).click()
  await main.getByText('Harborline pilot').first().click()
  await main.getByText('On screen').waitFor()
})
