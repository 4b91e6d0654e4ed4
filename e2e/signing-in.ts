import type { Page } from 'playwright-core'
import { expect, vi } from 'vitest'
import { MAYA } from '../stand-ins/testing.ts'
import type { Ombrel } from './ombrel.ts'

/** Goes through the browser's sign-in page and comes back to Ombrel. */
export async function signInAs(ombrel: Ombrel, person: typeof MAYA): Promise<void> {
  const button = ombrel.window().getByRole('button', { name: 'Sign in with browser' })
  const [signInPage] = await Promise.all([ombrel.page.context().waitForEvent('page'), button.click()])
  await fillIn(signInPage, person)
}

/** What a person does on the sign-in page. */
export async function fillIn(signInPage: Page, { name, email }: typeof MAYA): Promise<void> {
  await signInPage.getByLabel('Name').fill(name)
  await signInPage.getByLabel('E-mail').fill(email)
  await signInPage.getByRole('button', { name: 'Sign in' }).click()
  await signInPage.getByText('You’re signed in').waitFor()
  await signInPage.close()
}

/** A new user, whose permissions are all granted, comes to Home without another step. */
export async function signIn(ombrel: Ombrel): Promise<void> {
  await signInAs(ombrel, MAYA)
  await ombrel
    .window()
    .getByRole('heading', { name: /^Good / })
    .waitFor()
}

/** Somebody whose data is on this machine comes back after another account: Ombrel starts again with it. */
export async function comeBack(ombrel: Ombrel, person: typeof MAYA): Promise<void> {
  const { page } = ombrel
  await ombrel.window().getByRole('button', { name: 'Sign in with browser' }).waitFor()
  await page.evaluate('window.isBeforeRestart = true')
  await signInAs(ombrel, person)
  // What is opened before would be gone in a moment.
  await vi.waitFor(async () => expect(await page.evaluate('window.isBeforeRestart')).toBeUndefined(), 30_000)
  await ombrel.window().getByText(person.email).first().waitFor()
}
