/*
 * Overlays a few changed states on a set in which nothing is missing, and checks the summary that
 * comes out. The table covers the order in which permissions are asked for, the two tests after it
 * the difference between being able to record and being complete.
 */
import { expect, test } from 'vitest'
import { type Permissions, summarizePermissions } from './permission-summary.ts'

/**
 * Automation is `not_running` here because `allGranted` accepts that as well as `granted`.
 */
const EVERYTHING: Permissions = {
  mic: 'granted',
  audio: 'granted',
  screen: 'granted',
  accessibility: 'granted',
  inputMonitoring: 'granted',
  automation: 'not_running',
}

// The first row names its keys with `undefined`, so that the spread overwrites `granted`; leaving
// them out would change nothing.
test.each<[string, Permissions, string | null]>([
  ['nothing known', { mic: undefined, audio: undefined, screen: undefined }, 'mic'],
  ['no system audio yet', { audio: 'undetermined', screen: 'denied' }, 'audio'],
  ['a macOS without that permission', { audio: 'unsupported', screen: 'denied' }, 'screen'],
  ['no accessibility', { accessibility: 'denied', screen: 'denied' }, 'ax'],
  ['no shared screen', { screen: 'denied' }, 'screen'],
  ['system audio that macOS does not tell', { audio: 'unknown', screen: 'denied' }, 'screen'],
  ['system audio refused, but heard through the screen', { audio: 'denied' }, null],
  ['everything', {}, null],
])('the next permission to ask for: %s', (_, perm, activeStep) => {
  expect(summarizePermissions({ ...EVERYTHING, ...perm })).toMatchObject({ activeStep })
})

test('a meeting can be recorded before all permissions of the onboarding are granted', () => {
  expect(summarizePermissions({ ...EVERYTHING, accessibility: 'denied' })).toMatchObject({
    requiredGranted: true,
    coreGranted: false,
    allGranted: false,
  })
  expect(summarizePermissions(EVERYTHING)).toMatchObject({ allGranted: true })
})

test('the screen permission can be skipped, unless the sound of calls depends on it', () => {
  const withoutScreen = { ...EVERYTHING, screen: 'denied' }
  expect(summarizePermissions(withoutScreen, true).activeStep).toBeNull()
  // Without a separate audio permission, `hearsCalls` is false and `nextStep` returns before it
  // looks at the skip.
  expect(summarizePermissions({ ...withoutScreen, audio: 'unsupported' }, true).activeStep).toBe('screen')
})
