/*
 * Checks what the user is told after signing in or out, and whether the store still has the
 * account afterwards. Each test sets the answers of a fake core, calls the function and compares
 * the toasts in `core.said`. Every test begins with Ada signed in and the local service reachable.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { AccountResult } from '../../src/shared/contract/account.ts'
import { installFakeCore } from '../testing/fake-core.ts'

let core: ReturnType<typeof installFakeCore>
let app: typeof import('../app/store.ts').useApp
let account: typeof import('./sign-in-and-out.ts')

// The order matters: the modules are reset first, then the fake core is installed, and the account
// module is imported after the store so that both share the one that `app` refers to.
beforeEach(async () => {
  vi.resetModules()
  core = installFakeCore({
    'daemon:status': () => ({ reachable: true }),
    'daemon:identity': () => ({ signedIn: false }),
  })
  app = (await import('../app/store.ts')).useApp
  account = await import('./sign-in-and-out.ts')
  app.setState({
    localService: { reachable: true },
    identity: { signedIn: true, email: 'ada@example.com' },
    everSignedIn: true,
  })
})

// A null in the first column means that the core gets no answer for this channel. The user must
// then read the same sentence as after a plain failure.
test.each<[AccountResult | null, RegExp | null]>([
  [{ ok: true }, null],
  [{ ok: false, cancelled: true }, null],
  [{ ok: false, busy: true }, /^A recording is in progress/],
  [{ ok: true, relaunching: true }, /^Switching accounts/],
  [{ ok: false }, /^Sign-in didn't complete/],
  [null, /^Sign-in didn't complete/],
])('the user is told how a sign-in ended, if there is anything to say: %o', async (answer, said) => {
  if (answer) core.answers['account:login'] = () => answer
  await account.signIn()
  if (said) expect(core.said).toEqual([expect.stringMatching(said)])
  else expect(core.said).toEqual([])
})

// The toast alone isn't enough here: the identity must also be untouched, so that a failed attempt
// doesn't show the user as signed out.
test.each<[AccountResult | null, RegExp]>([
  [{ ok: false, busy: true }, /^A recording is in progress/],
  [{ ok: false }, /^Couldn't log out/],
  [null, /^Couldn't log out/],
])('the account stays signed in when logging out fails: %o', async (answer, said) => {
  if (answer) core.answers['account:logout'] = () => answer
  await account.logOut()
  expect(core.said).toEqual([expect.stringMatching(said)])
  expect(app.getState().identity.signedIn).toBe(true)
})

// In the first half the local service reports nobody, so there is nothing to say.
test('after logging out, the user is told if the local service has signed in another account', async () => {
  core.answers['account:logout'] = () => ({ ok: true })
  await account.logOut()
  expect(app.getState()).toMatchObject({ identity: { signedIn: false }, everSignedIn: false })
  expect(core.said).toEqual([])

  core.answers['daemon:identity'] = () => ({ signedIn: true, email: 'ben@example.com' })
  // The first logout has cleared the identity. Ada must be back before the second, because the
  // message names the earlier address.
  app.setState({ identity: { signedIn: true, email: 'ada@example.com' } })
  await account.logOut()
  expect(core.said).toEqual(['Logged out of ada@example.com — now signed in as ben@example.com'])
})
