// What the user sets is so at once, and still is after a restart.

import { mkdirSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Ombrel, startOmbrel } from './ombrel.ts'
import { signIn } from './signing-in.ts'

let ombrel: Ombrel

beforeAll(async () => {
  ombrel = await startOmbrel({ conversation: 'none' })
  await signIn(ombrel)
})
afterAll(() => ombrel?.close())

const openSettings = () => ombrel.window().getByRole('button', { name: 'Settings', exact: true }).click()
const setting = (name: string) => ombrel.window().getByRole('switch', { name })
const choice = (name: string) => ombrel.window().getByRole('combobox', { name, exact: true })
const field = (name: string) => ombrel.window().getByRole('textbox', { name })
const button = (name: string) => ombrel.window().getByRole('button', { name })

test('a setting of each kind is found as it was left', async () => {
  const { page } = ombrel
  const main = ombrel.window()
  await openSettings()
  await setting('Show the card before every recording').click()
  await setting('Let people at Northpine find me').click()
  await choice('Voice').click()
  await main.getByRole('option', { name: 'Polished' }).click()
  await choice('Spoken language').focus()
  await page.keyboard.press('Enter')
  await main.getByRole('option', { name: 'Français' }).click()
  await button('Choose…').click()
  await main.getByRole('radio', { name: 'Animals' }).click()
  await main.getByRole('radio', { name: 'bear' }).click()
  await button('0 trusted').click()
  await field('Add a name or term').fill('Lanhai')
  await page.keyboard.press('Enter')
  await main.getByText('yours', { exact: true }).waitFor()

  await field('Call you').fill('Captain')
  await field('Your name in meetings').fill('  Maya L. ')
  await page.keyboard.press('Enter')
  await field('Persona notes').fill('Loves analogies')
  await page.getByRole('button', { name: 'Close' }).click()
  await page.getByRole('button', { name: 'Open Ombrel' }).click()
  await openSettings()
  expect(await field('Persona notes').inputValue()).toBe('Loves analogies')
  await field('Persona notes').fill('喜欢打比方')
  await page.reload()
  await openSettings()
  expect(await field('Persona notes').inputValue()).toBe('喜欢打比方')

  await ombrel.quit()
  await ombrel.start()
  await openSettings()
  await choice('Voice').filter({ hasText: 'Polished' }).waitFor()
  await choice('Spoken language').filter({ hasText: 'Français' }).waitFor()
  await button('1 trusted · 1 total').waitFor()
  expect(await setting('Show the card before every recording').isChecked()).toBe(true)
  expect(await setting('Let people at Northpine find me').isChecked()).toBe(false)
  expect(await field('Call you').inputValue()).toBe('Captain')
  expect(await field('Your name in meetings').inputValue()).toBe('Maya L.')
  expect(await main.locator('section img[src*="bear"]').count()).toBe(1)
})

test('what can’t be stored is taken back with a sentence, and a text needn’t be typed again', async () => {
  const { page } = ombrel
  const main = ombrel.window()
  const file = join(ombrel.home, '.ombrel/desktop-settings.json')
  renameSync(file, `${file}.aside`)
  mkdirSync(file)
  const reminders = setting('Promises become Apple Reminders')
  await reminders.click()
  await main.getByRole('alert').filter({ hasText: "Couldn't save that change — it was reverted." }).waitFor()
  expect(await reminders.isChecked()).toBe(true)
  await field('Your name in meetings').fill('Maya')
  await page.keyboard.press('Tab')
  await main.getByText('Your text is still here').waitFor()

  rmSync(file, { recursive: true })
  renameSync(`${file}.aside`, file)
  await field('Your name in meetings').focus()
  await page.keyboard.press('Tab')
  await main.getByText('Your text is still here').waitFor({ state: 'detached' })
  await openSettings()
  expect(await field('Your name in meetings').inputValue()).toBe('Maya')
})

test('the account is deleted by a second thought only', async () => {
  const { page, gateway } = ombrel
  const deleted = async () => (await gateway.asked('/v1/account')).length
  await button('Delete my account…').dblclick()
  await button('Yes, delete my account').waitFor()
  await button('Keep it').click()
  await button('Delete my account…').focus()
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  await button('Delete my account…').waitFor()
  expect(await deleted()).toBe(0)

  await button('Delete my account…').click()
  await button('Yes, delete my account').click()
  await button('Sign in with browser').waitFor()
  expect(await deleted()).toBe(1)
})
