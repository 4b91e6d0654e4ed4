/*
 * Checks when the permissions screen comes back, using a small script in place of the helper that
 * reports what is allowed.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createDesk } from '../../platform/desk/desk.ts'
import { useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { useMac, writeProgram } from '../../testing/mac.ts'
import { changeSettings } from '../foundation/settings.ts'
import { needsOnboardingAgain } from './repeat-onboarding.ts'

useFreshHome()
useMac()

test('the permissions screen is shown once more, as soon as it is known what the user has allowed', async () => {
  useDesktop(createDesk({ resourcesFolder: join(homedir(), 'resources') }))
  const helper = join(homedir(), '.ombrel/bin/Ombrel-Assist.app/Contents/MacOS/Ombrel-Assist')
  writeProgram(helper, 'echo "mic: denied"; echo "screen: granted"')
  // Nobody has completed the onboarding yet, so there is nothing to repeat.
  expect(await needsOnboardingAgain()).toBe(false)

  changeSettings({ onboarded: true })
  writeProgram(helper, 'echo "mic: denied"')
  // The screen permission is still unknown. This must not count as the one repetition, or the next
  // check would be `false`.
  expect(await needsOnboardingAgain()).toBe(false)
  writeProgram(helper, 'echo "mic: denied"; echo "screen: granted"')
  expect(await needsOnboardingAgain()).toBe(true)
  // The previous call has noted Ombrel's own identity, so the answer stays `false` although the
  // microphone is still denied.
  expect(await needsOnboardingAgain()).toBe(false)
})
