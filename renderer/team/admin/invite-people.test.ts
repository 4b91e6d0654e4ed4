/*
 * Runs the invite functions against a fake core whose answer to "team:invite" is swapped between
 * calls. Return values are checked on the way, and the toasts, which pile up in `core.toasts`, are
 * compared once at the end, so the order of the calls matters.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { SentInvites, TeamResult } from '../../../src/shared/contract/team.ts'
import { installFakeCore } from '../../testing/fake-core.ts'
import { installFakeStorage } from '../../testing/fake-storage.ts'

let core: ReturnType<typeof installFakeCore>

// Modules are reset and the fakes installed before the test imports the code, so that it loads
// afresh with the fakes in place.
beforeEach(() => {
  vi.resetModules()
  installFakeStorage()
  core = installFakeCore({ 'team:get': () => ({ ok: true, value: {} }) })
})

const ok = (value: SentInvites): TeamResult<SentInvites> => ({ ok: true, value })

test('invites are sent to all addresses in the typed text, and the user is told which ones failed', async () => {
  const { addressesIn, inviteAgain, invitePeople } = await import('./invite-people.ts')
  // Mixes capitals, doubled and full-width separators, a line break, a name with its address, a
  // duplicate, and a word without "@", which lands in neither list.
  const typed =
    'ANN@Pine.example;,BEN@fir.example someone\nKim Park <kim@fir.example>，ann@pine.example, bob@'
  expect(addressesIn(typed)).toEqual({
    addresses: ['ann@pine.example', 'ben@fir.example', 'kim@fir.example'],
    mistyped: ['bob@'],
  })
  const failed = [{ email: 'kim@fir.example', reason: 'already a member' }]
  core.answers['team:invite'] = () => ok({ sent: ['ann@pine.example', 'ben@fir.example'], failed })
  expect(await invitePeople(['…'])).toBe(true)
  core.answers['team:invite'] = () => ok({ sent: ['ann@pine.example'], failed: [] })
  await invitePeople(['…'])
  await inviteAgain('ann@pine.example')
  core.answers['team:invite'] = () => ok({ sent: [], failed })
  // The empty `sent` in the answer overrides the address that `inviteAgain` assumes.
  await inviteAgain('kim@fir.example')
  core.answers['team:invite'] = () => ({ ok: false, error: 'Too many today.' })
  expect(await invitePeople(['…'])).toBe(false)
  expect(core.toasts.map(({ text, tone }) => `${tone}: ${text}`)).toEqual([
    'error: 2 invites sent. kim@fir.example: already a member',
    'success: Invite sent to ann@pine.example.',
    'success: Invite sent again to ann@pine.example.',
    'error: kim@fir.example: already a member',
    'error: Too many today.',
  ])
})
