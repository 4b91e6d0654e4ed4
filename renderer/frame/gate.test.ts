/*
 * Checks gate with one table: each row changes some fields of a user for whom everything works,
 * and names the screen that must result. Rows that differ in a single field, such as
 * `everSignedIn`, show which condition wins when several apply.
 */
import { expect, test } from 'vitest'
import { gate } from './gate.ts'

const inside = {
  startupComplete: true,
  authChecked: true,
  localService: { reachable: true },
  identity: { signedIn: true },
  everSignedIn: true,
  onboarded: true,
}
/**
 * The spread replaces `identity` as a whole. For a known user this still gives the frame, but with
 * `everSignedIn: false` it gives the sign-in.
 */
const down = { localService: { reachable: false }, identity: { signedIn: false } }

test.each([
  ['everything works', {}, 'frame'],
  ['the core is still starting', { startupComplete: false, authChecked: false }, 'frame'],
  [
    'the core is still starting, on a new machine',
    { startupComplete: false, everSignedIn: false },
    'starting',
  ],
  [
    'nobody has ever signed in and the account is unknown',
    { authChecked: false, everSignedIn: false },
    'starting',
  ],
  [
    'the core is still starting and permissions are missing',
    { startupComplete: false, onboarded: false },
    'starting',
  ],
  ['nobody is signed in', { identity: { signedIn: false } }, 'sign-in'],
  ['the local service is down', down, 'frame'],
  ['the local service is down, on a new machine', { ...down, everSignedIn: false }, 'sign-in'],
  ['permissions are missing', { onboarded: false }, 'onboarding'],
  ['permissions are missing and the local service is down', { ...down, onboarded: false }, 'frame'],
])('what the main window shows when %s', (_, change, screen) => {
  expect(gate({ ...inside, ...change })).toBe(screen)
})
