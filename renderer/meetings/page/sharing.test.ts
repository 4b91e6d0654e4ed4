/*
 * Tests the store that knows how the open meeting is shared, with a fake core that answers
 * requests and pushes events. The module is loaded once, so the store, the replaced answers and
 * `isOffered` carry over from one test to the next, and their order matters.
 */
import { expect, test, vi } from 'vitest'
import type { NotesPlan } from '../../../src/shared/contract/notes.ts'
import type { ShareRecord } from '../../../src/shared/contract/share.ts'
import { installFakeCore } from '../../testing/fake-core.ts'

const share = (...recipients: string[]) => ({ recipients }) as ShareRecord
const plan = (offer: boolean) => ({ offer }) as NotesPlan

let isOffered = true
const core = installFakeCore({
  'share:status': ({ sourceKey }) => (sourceKey === 'meeting:a' ? share('mia@x.example') : null),
  'notes:plan': () => plan(isOffered),
  'notes:dismiss': () => {
    // The next plan that is loaded then has no offer, which shows that `dismissOffer` loads the
    // plan again.
    isOffered = false
  },
})
const { dismissOffer, followSharing, takeShareSeed, useSharing } = await import('./sharing.ts')
const { useApp } = await import('../../app/store.ts')

test('shows only how its own meeting is shared', async () => {
  const leave = followSharing('a')
  await vi.waitFor(() =>
    expect(useSharing.getState()).toMatchObject({ share: share('mia@x.example'), plan: plan(true) }),
  )
  // This push is for another meeting. If it were taken, the share would have no recipients.
  core.push('notes:sent', { pendingId: '1', meetingId: 'b', record: share() })
  core.push('notes:sent', { pendingId: '2', meetingId: 'a', record: share('mia@x.example', 'bo@x.example') })
  expect(useSharing.getState().share?.recipients).toHaveLength(2)
  await dismissOffer('a')
  expect(useSharing.getState().plan).toEqual(plan(false))

  leave()
  followSharing('b')
  // Following another meeting empties the store at once, before any answer for "b" can arrive.
  expect(useSharing.getState()).toMatchObject({ share: null, plan: null })
})

test('keeps a pushed share when the answer to an earlier request comes after it', async () => {
  const late = Promise.withResolvers<ShareRecord | null>()
  core.answers['share:status'] = () => late.promise
  followSharing('a')
  core.push('notes:sent', { pendingId: '3', meetingId: 'a', record: share('mia@x.example') })
  late.resolve(null)
  // A timer runs after the waiting promise callbacks, so the late `null` has had its chance to
  // overwrite the pushed share.
  await new Promise((resolve) => setTimeout(resolve))
  expect(useSharing.getState()).toMatchObject({ share: share('mia@x.example'), isKnown: true })
})

test('opens the dialog for the meeting that the user wants to share from another screen', () => {
  useApp.getState().openMeetingShare('b')
  // The seed names "b", so the call for "a" must leave it in the store for the right page to take.
  takeShareSeed('a')
  expect(useSharing.getState().isDialogOpen).toBe(false)
  takeShareSeed('b')
  expect(useSharing.getState().isDialogOpen).toBe(true)
  expect(useApp.getState().shareMeetingSeed).toBeNull()
})
