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

test('a call that begins is noticed, and one click records it', async () => {
  const phone = await ombrel.page.context().newPage()
  await phone.goto(`${ombrel.gateway.url}/call`)
  await phone.getByRole('button', { name: 'Start a Zoom call' }).click()
  await phone.getByRole('button', { name: 'Hang up' }).waitFor()
  await phone.screenshot({ path: '/tmp/screen-0.png' })
  await ombrel.page.bringToFront()
  const banner = ombrel.window('banner')
  await banner.getByText('Zoom call detected').waitFor()
  await new Promise((r) => setTimeout(r, 700))
  await ombrel.page.screenshot({ path: '/tmp/screen-1.png' })
  await banner.getByRole('button', { name: 'Start' }).click()
  await ombrel.window('consent').getByRole('button', { name: 'told them' }).click()
  await ombrel.window('live').getByRole('heading', { name: 'Zoom meeting' }).waitFor()
})
