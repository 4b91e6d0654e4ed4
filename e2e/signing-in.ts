import type { Ombrel } from './ombrel.ts'

export const MAYA = { name: 'Maya Lindqvist', email: 'maya@northpine.example' }

/** Goes through the browser's sign-in page and comes back to Ombrel. */
export async function signInAs(
  ombrel: Ombrel,
  { name, email }: { name: string; email: string },
): Promise<void> {
  const button = ombrel.window().getByRole('button', { name: 'Sign in with browser' })
  const [signInPage] = await Promise.all([ombrel.page.context().waitForEvent('page'), button.click()])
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
