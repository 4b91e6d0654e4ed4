import type { Page } from 'playwright-core'
import { expect, vi } from 'vitest'
import { MAYA } from '../stand-ins/testing.ts'
import type { Ombrel } from './ombrel.ts'

/** Clicks "Sign in with browser" and signs the person in on the page that opens. */
export async function signInAs(ombrel: Ombrel, person: typeof MAYA): Promise<void> {
  const button = ombrel.window().getByRole('button', { name: 'Sign in with browser' })
  const signInPage = await ombrel.openPage(() => button.click())
  await fillIn(signInPage, person)
}

/** Fills in the sign-in page and closes it. */
export async function fillIn(signInPage: Page, { name, email }: typeof MAYA): Promise<void> {
  await signInPage.getByLabel('Name').fill(name)
  await signInPage.getByLabel('E-mail').fill(email)
  await signInPage.getByRole('button', { name: 'Sign in' }).click()
  await signInPage.getByText('You’re signed in').waitFor()
  await signInPage.close()
}

/** Signs in a new user and waits for Home. There is no onboarding, since all permissions are granted. */
export async function signIn(ombrel: Ombrel): Promise<void> {
  await signInAs(ombrel, MAYA)
  await ombrel
    .window()
    .getByRole('heading', { name: /^Good / })
    .waitFor()
}

/** Signs somebody in after a log-out. Ombrel restarts to open their data, and this waits for that. */
export async function signInAgain(ombrel: Ombrel, person: typeof MAYA): Promise<void> {
  const { page } = ombrel
  await ombrel.window().getByRole('button', { name: 'Sign in with browser' }).waitFor()
  await page.evaluate('window.isBeforeRestart = true')
  await signInAs(ombrel, person)
  // The restart loads the page again. Whatever a test did before that would be lost.
  await vi.waitFor(async () => expect(await page.evaluate('window.isBeforeRestart')).toBeUndefined(), 30_000)
  await ombrel.window().getByText(person.email).first().waitFor()
}
