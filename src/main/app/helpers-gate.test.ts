/*
 * Checks when background helpers start and when the permissions screen returns, using a fake clock
 * and a script that prints the grants. The started flag lives in the gate's module and isn't reset
 * here, so only one test can watch the helpers start.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createDesk } from '../../platform/desk/desk.ts'
import { useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { useMac, writeProgram } from '../../testing/mac.ts'
import { setOnboarded } from '../foundation/settings.ts'
import {
  initGatedHelpers,
  needsPermissionsRegate,
  onboardingCompleted,
  onboardingOver,
  otherAppsReachable,
} from './helpers-gate.ts'

useFreshHome()
useMac()

test('helpers start once, when onboarding ends; those that need accessibility when it is granted', () => {
  vi.useFakeTimers()
  let isTrusted = false
  useDesktop({ ...createDesk(), isTrustedForAccessibility: () => isTrusted })
  const started: string[] = []
  onboardingOver.on(() => started.push('detector'))
  otherAppsReachable.on(() => started.push('dictation'))

  initGatedHelpers()
  expect(started).toEqual([])
  onboardingCompleted()
  onboardingCompleted()
  // Ten minutes are 40 polls of 15 seconds, all without the grant.
  vi.advanceTimersByTime(10 * 60_000)
  expect(started).toEqual(['detector'])

  isTrusted = true
  // The first of these four polls clears the interval, so 'dictation' can't appear twice.
  vi.advanceTimersByTime(60_000)
  expect(started).toEqual(['detector', 'dictation'])
  vi.useRealTimers()
})

test('the permissions screen returns once, as soon as both capture grants are known', async () => {
  useDesktop(createDesk({ resourcesFolder: join(homedir(), 'resources') }))
  const helper = join(homedir(), '.ombrel/bin/Ombrel-Assist.app/Contents/MacOS/Ombrel-Assist')
  writeProgram(helper, 'echo "mic: denied"; echo "screen: granted"')
  expect(await needsPermissionsRegate()).toBe(false)

  setOnboarded()
  // Without a screen line that grant is unknown, so no identity is stored and the question stays
  // open.
  writeProgram(helper, 'echo "mic: denied"')
  expect(await needsPermissionsRegate()).toBe(false)
  writeProgram(helper, 'echo "mic: denied"; echo "screen: granted"')
  expect(await needsPermissionsRegate()).toBe(true)
  // The call before stored the identity, which settles it although the microphone is still denied.
  expect(await needsPermissionsRegate()).toBe(false)
})
