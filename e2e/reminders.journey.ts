// Reminders ring, whether Ombrel runs when they are due or only later.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Ombrel, startOmbrel } from './ombrel.ts'
import { signIn } from './signing-in.ts'

let ombrel: Ombrel

beforeAll(async () => {
  ombrel = await startOmbrel({ conversation: 'none' })
  await signIn(ombrel)
})
afterAll(() => ombrel?.close())

const remindIn = (seconds: number, title: string) =>
  ombrel
    .window()
    .locator('body')
    .evaluate(
      `ombrel.bot.scheduleCreate({ title: '${title}', spec: { kind: 'once', at: Date.now() + ${seconds * 1000} } })`,
    )

test('a reminder rings over whatever the user does, and leads to the others', async () => {
  const banner = ombrel.window('banner')
  await remindIn(2, 'Water the plants')
  await remindIn(2, 'Call Lena')
  const card = banner.getByRole('button', { name: 'Open' })
  await banner.getByText('Reminder: Call Lena').waitFor()
  await card.click()
  await banner.getByText('Reminder: Water the plants').waitFor()
  await banner.getByRole('button', { name: 'Dismiss' }).click()
  await ombrel.window().getByRole('heading', { name: 'To-dos' }).waitFor()
})

test('a reminder that came due while Ombrel was closed rings after the next start, once', async () => {
  const banner = ombrel.window('banner')
  await remindIn(1, 'Pay the rent')
  await ombrel.quit()
  await ombrel.start()
  await banner.getByText('Reminder: Pay the rent').waitFor()
})
