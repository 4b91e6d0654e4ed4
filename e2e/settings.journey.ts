// The settings: a change works at once, is still there after a restart, and is taken back if it can't be stored.

import { mkdirSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { MAYA } from '../stand-ins/testing.ts'
import { ombrel, useOmbrel } from './journey.ts'

// Works the settings screen through the controls a user has, and checks a change on the screen
// after the window, the page or all of Ombrel has gone and come back. The helpers look a control
// up by role and name at the moment of use, so they still work after a restart. The tests share
// one Ombrel, and what one stores is there for the next. Deleting the account comes last because
// it leaves Ombrel at the sign-in screen.
useOmbrel()

const openSettings = () => ombrel.goTo('Settings')
/**
 * With a state, the lookup itself asks for it, so waiting for the switch also waits until it is on
 * or off.
 */
const setting = (name: string, state?: { checked: boolean }) =>
  ombrel.window().getByRole('switch', { name, ...state })
/**
 * Without `exact`, a name also matches longer names that contain it, and Playwright refuses to act
 * on two matches.
 */
const choice = (name: string) => ombrel.window().getByRole('combobox', { name, exact: true })
const field = (name: string) => ombrel.window().getByRole('textbox', { name })
/**
 * Names match in part and in any case here. "Delete my account…" still doesn't match "Yes, delete
 * my account", because of its ellipsis.
 */
const button = (name: string) => ombrel.window().getByRole('button', { name })
/** Waits for the text, since a screen that has just opened may still be loading its settings. */
const showsText = (name: string, text: string) =>
  vi.waitFor(async () => expect(await field(name).inputValue()).toBe(text))

// The first test ends on Home, so the next can't count on Settings being open.
beforeEach(openSettings)

test('settings of every kind are still the same after closing the window and after a restart', async () => {
  const { page } = ombrel
  const main = ombrel.window()
  // This switch ends up on and the next one off, so falling back to one same value for both would
  // be noticed.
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

  // No Enter follows: filling the next field takes the focus away, and that has to be enough to
  // store the name.
  await field('Call you').fill('Captain')
  await field('Your name in meetings').fill('  Maya L. ')
  await page.keyboard.press('Enter')
  // The space at the end matters. If leaving the field trimmed the text in it, typing on would
  // give "Lovesanalogies".
  await field('Persona notes').fill('Loves ')
  // The field gets this event when the user switches to another window. They can go on typing when they come back.
  await field('Persona notes').dispatchEvent('focusout')
  await page.keyboard.type('analogies')
  // Ombrel quits with its last window. It stays open here because the hidden live window is there too.
  await page.locator('iframe[data-route="live"]').waitFor({ state: 'attached' })
  // The notes still have the focus and nothing confirmed them, so closing the window must not lose
  // the last words. The reload below checks the same for a page that goes away.
  await page.getByRole('button', { name: 'Close' }).click()
  await page.getByRole('button', { name: 'Open Ombrel' }).click()
  await openSettings()
  await showsText('Persona notes', 'Loves analogies')
  await field('Persona notes').fill('喜欢打比方')
  await page.reload()
  await openSettings()
  await showsText('Persona notes', '喜欢打比方')

  await ombrel.quit()
  await ombrel.start()
  await openSettings()
  await choice('Voice').filter({ hasText: 'Polished' }).waitFor()
  await choice('Spoken language').filter({ hasText: 'Français' }).waitFor()
  await button('1 trusted · 1 total').waitFor()
  await setting('Show the card before every recording', { checked: true }).waitFor()
  await setting('Let people at Northpine find me', { checked: false }).waitFor()
  await showsText('Call you', 'Captain')
  await showsText('Your name in meetings', 'Maya L.')
  await main.locator('section img[src*="bear"]').waitFor()

  await button('Account menu').filter({ hasText: 'Captain' }).waitFor()
  await field('Call you').fill('')
  await ombrel.goTo('Home')
  // The pattern ends after one word, so "Good morning" passes but a greeting with a name after it
  // doesn't. Without a name to call the user, the account menu falls back to the email.
  await main.getByRole('heading', { name: /^Good \w+$/ }).waitFor()
  await button('Account menu').filter({ hasText: MAYA.email }).waitFor()
})

test('a change that can’t be stored is taken back with a message, and a typed text stays in its field', async () => {
  const { page } = ombrel
  const main = ombrel.window()
  const files = ['desktop-settings.json', 'bot/settings.json'].map((name) =>
    join(ombrel.home, '.ombrel', name),
  )
  for (const file of files) {
    // A folder in the place of the file makes writing it fail, whatever rights the user running
    // the test has.
    renameSync(file, `${file}.aside`)
    mkdirSync(file)
  }
  await setting("See who's speaking").click()
  await main.getByRole('alert').filter({ hasText: "Couldn't save that change — it was reverted." }).waitFor()
  await setting("See who's speaking", { checked: true }).waitFor()
  await field('Your name in meetings').fill('Maya')
  await page.keyboard.press('Tab')
  await main.getByText('Your text is still here').waitFor()

  for (const file of files) {
    rmSync(file, { recursive: true })
    renameSync(`${file}.aside`, file)
  }
  // Nothing is typed this time. Leaving the field again is enough to store the text that stayed in
  // it.
  await field('Your name in meetings').focus()
  await page.keyboard.press('Tab')
  await main.getByText('Your text is still here').waitFor({ state: 'detached' })
  await openSettings()
  await showsText('Your name in meetings', 'Maya')
})

test('deleting the account needs a separate confirmation, which neither a double click nor a second Enter gives', async () => {
  const { page, gateway } = ombrel
  const deleted = async () => (await gateway.asked('/v1/account')).length
  // The second click lands where the confirming button may have appeared by then. It may open the
  // question but not answer it.
  await button('Delete my account…').dblclick()
  await button('Yes, delete my account').waitFor()
  await button('Keep it').click()
  await button('Delete my account…').focus()
  await page.keyboard.press('Enter')
  // The first Enter opens the question. After the second, the first button is back and no request
  // has been made.
  await page.keyboard.press('Enter')
  await button('Delete my account…').waitFor()
  expect(await deleted()).toBe(0)

  await button('Delete my account…').click()
  await button('Yes, delete my account').click()
  await button('Sign in with browser').waitFor()
  expect(await deleted()).toBe(1)
})
