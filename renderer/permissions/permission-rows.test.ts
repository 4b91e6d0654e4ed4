/*
 * Checks which rows appear, what their buttons do and which hints they carry, for given permission
 * words and earlier requests. The helpers fix the language to English and never skip the screen,
 * so the expected texts are the English ones.
 */
import { expect, test } from 'vitest'
import { permissionRows, type RequestKind } from './permission-rows.ts'
import type { Permissions } from './permission-summary.ts'

/**
 * Permissions that a test leaves out are undefined, not granted. The kinds after `compact` count
 * as already requested.
 */
function rows(perm: Permissions, compact = false, ...requested: RequestKind[]) {
  return permissionRows(perm, {
    compact,
    requested: new Set(requested),
    screenSkipped: false,
    language: 'en',
  })
}
const ids = (perm: Permissions, compact: boolean) => rows(perm, compact).map(({ id }) => id)
const row = (id: string, ...args: Parameters<typeof rows>) => rows(...args).find((one) => one.id === id)

test('the list of permissions depends on the version of macOS, and is shorter in the onboarding', () => {
  expect(ids({ audio: 'denied' }, false)).toEqual(['mic', 'calls', 'input', 'speakers', 'slides', 'browsers'])
  expect(ids({ audio: 'unsupported' }, false)).toEqual(['mic', 'calls', 'input', 'speakers', 'browsers'])
  expect(ids({ audio: 'denied' }, true)).toEqual(['mic', 'calls', 'speakers', 'slides'])
  // With no word about audio, the list is the same as for "unsupported": calls depend on the
  // screen, and the separate row for slides is dropped.
  expect(ids({}, true)).toEqual(['mic', 'calls', 'speakers'])
})

test('the button asks for a permission, or opens the macOS settings if the user has refused it before', () => {
  expect(row('mic', { mic: 'restricted' })).toMatchObject({ cta: 'Open Settings', pane: 'mic' })
  expect(row('mic', { mic: 'undetermined' })).not.toHaveProperty('pane')
  expect(row('calls', { audio: 'denied' })).toMatchObject({ kind: 'audio', pane: 'audio' })
  // Here the settings open without any refusal, since the row for calls falls back to the screen
  // permission.
  expect(row('calls', {})).toMatchObject({ cta: 'Open Settings', kind: 'screen' })
})

test('after a request, a hint says what to do in the macOS settings that have opened', () => {
  expect(row('speakers', {})).toMatchObject({ cta: 'Allow', hint: undefined })
  expect(row('speakers', {}, true, 'ax')).toMatchObject({
    cta: 'Open Settings',
    hint: 'Turn on Ombrel in the list that opened.',
  })
  // The quotes are part of the listed name, so they show up in the hint as they are.
  const listedAs = '“Terminal”'
  expect(row('speakers', { listedAs }, true, 'ax')?.hint).toBe('Turn on “Terminal” in the list that opened.')
  // While no browser runs, the hint changes once the user has asked: first it explains, then it
  // says that none is open.
  const idle = { automation: 'not_running' }
  expect(row('browsers', idle)?.hint).toMatch(/^Asks the browsers/)
  expect(row('browsers', idle, false, 'automation')?.hint).toMatch(/^No browser open/)
})
