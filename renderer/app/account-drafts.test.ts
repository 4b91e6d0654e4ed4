/*
 * Switches accounts under one `rememberDrafts` object, to check that drafts follow the account and
 * not the moment at which the object was made.
 */
import { expect, test } from 'vitest'
import { installFakeCore } from '../testing/fake-core.ts'
import { installFakeStorage } from '../testing/fake-storage.ts'

test('each account finds its own drafts, also what it typed while its sign-in ended', async () => {
  installFakeStorage()
  installFakeCore({})
  const { useApp } = await import('./store.ts')
  const { rememberDrafts } = await import('./account-drafts.ts')
  const signIn = (userId?: string) => useApp.setState({ identity: { signedIn: !!userId, userId } })
  const { keep, unsaved } = rememberDrafts<{ text: string }>('drafts')

  signIn('kim')
  keep({ text: 'Water' })
  // Without an id, nobody is signed in. What is typed now still counts as Kim's, not as Lee's, who
  // signs in next.
  signIn()
  keep({ text: 'Water the plants' })
  signIn('lee')
  expect(unsaved()).toEqual({})
  signIn('kim')
  expect(unsaved()).toEqual({ text: 'Water the plants' })
})
