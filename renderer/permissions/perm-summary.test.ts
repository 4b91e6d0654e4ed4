/*
 * Checks how single permission words add up to the next step and to the three levels of being
 * granted. Each case starts from a full set of grants and overrides a few, so only the named
 * difference can change the result.
 */
import { expect, test } from 'vitest'
import { type Permissions, summarizePerm } from './perm-summary.ts'

const EVERYTHING: Permissions = {
  mic: 'granted',
  audio: 'granted',
  screen: 'granted',
  accessibility: 'granted',
  inputMonitoring: 'granted',
  automation: 'not_running',
}

// An explicit undefined overwrites the grant from `EVERYTHING`, which is how the first row makes
// permissions unknown. With audio "unsupported" and the screen denied, calls can't be heard, so
// the step is "screen".
test.each<[string, Permissions, string | null]>([
  ['nothing known', { mic: undefined, audio: undefined, screen: undefined }, 'mic'],
  ['no system audio yet', { audio: 'undetermined', screen: 'denied' }, 'audio'],
  ['a macOS without that permission', { audio: 'unsupported', screen: 'denied' }, 'screen'],
  ['no accessibility', { accessibility: 'denied', screen: 'denied' }, 'ax'],
  ['no shared screen', { screen: 'denied' }, 'screen'],
  ['system audio that macOS does not tell', { audio: 'unknown', screen: 'denied' }, 'screen'],
  ['system audio refused, but heard through the screen', { audio: 'denied' }, null],
  ['everything', {}, null],
])('the next step with %s', (_, perm, activeStep) => {
  expect(summarizePerm({ ...EVERYTHING, ...perm })).toMatchObject({ activeStep })
})

test('recording needs less than the onboarding asks for', () => {
  expect(summarizePerm({ ...EVERYTHING, accessibility: 'denied' })).toMatchObject({
    requiredGranted: true,
    coreGranted: false,
    allGranted: false,
  })
  expect(summarizePerm(EVERYTHING)).toMatchObject({ allGranted: true })
})

// Skipping counts only once calls are heard. With audio "unsupported", the screen is what carries
// them, so it is still asked for.
test('the shared screen can be put off, unless calls are heard through it', () => {
  const withoutScreen = { ...EVERYTHING, screen: 'denied' }
  expect(summarizePerm(withoutScreen, true).activeStep).toBeNull()
  expect(summarizePerm({ ...withoutScreen, audio: 'unsupported' }, true).activeStep).toBe('screen')
})
