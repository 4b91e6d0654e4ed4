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
const down = { localService: { reachable: false }, identity: { signedIn: false } }

test.each([
  ['everything is well', {}, 'frame'],
  ['the core still starts', { startupComplete: false, authChecked: false }, 'frame'],
  ['the core still starts on a new machine', { startupComplete: false, everSignedIn: false }, 'starting'],
  ['the connection was not looked at yet', { authChecked: false, everSignedIn: false }, 'starting'],
  [
    'the core still starts and the permissions are to be given',
    { startupComplete: false, onboarded: false },
    'starting',
  ],
  ['nobody is signed in', { identity: { signedIn: false } }, 'sign-in'],
  ['the service is down', down, 'frame'],
  ['the service is down on a new machine', { ...down, everSignedIn: false }, 'sign-in'],
  ['the permissions are still to be given', { onboarded: false }, 'onboarding'],
  ['they are, and the service is down', { ...down, onboarded: false }, 'frame'],
])('when %s', (_, change, screen) => {
  expect(gate({ ...inside, ...change })).toBe(screen)
})
