/*
 * Runs the who-has-it store against a fake core whose answers each test can hold back, replace or
 * leave out. The tests check that an answer reaches the state only while its target is open, and
 * that a pushed `notes:sent` wins over a status request that was asked earlier. The store is
 * shared by the tests, so they start from `followWhoHasIt`, which resets it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ShareRecord, ShareTarget } from '../../src/shared/contract/share.ts'
import { installFakeCore } from '../testing/fake-core.ts'

const PLAN: ShareTarget = { kind: 'page', wiki: 'work', relPath: 'wiki/plan.md' }
const OTHER: ShareTarget = { ...PLAN, relPath: 'wiki/other.md' }
const MEETING: ShareTarget = { kind: 'meeting', id: 'a' }

const shared = (...recipients: string[]) => ({ id: 's1', recipients }) as ShareRecord
/**
 * These keys are what `sourceKeyOf` gives for PLAN and MEETING. OTHER has none here, so its status
 * is null.
 */
const isShared = (key: string) => ['page:work/wiki/plan.md', 'meeting:a'].includes(key)

const core = installFakeCore({})
/**
 * Imported dynamically, because static imports would be evaluated before `installFakeCore` has
 * run.
 */
const { followWhoHasIt, stopSharing, takeShareSeed, updateShare, useWhoHasIt } = await import(
  './who-has-it.ts'
)
const { useApp } = await import('../app/store.ts')

const state = () => useWhoHasIt.getState()
/**
 * The status arrives asynchronously, and `followWhoHasIt` sets `isKnown` to false first, so this
 * waits for the newly opened target.
 */
const whenKnown = () => vi.waitFor(() => expect(state().isKnown).toBe(true))

beforeEach(() => {
  core.answers['share:status'] = ({ sourceKey }) => (isShared(sourceKey) ? shared('bo@x.example') : null)
})

test('shows the answer about a share only while the page is open that it belongs to', async () => {
  let leave = followWhoHasIt(PLAN)
  await whenKnown()
  const answer = Promise.withResolvers<ShareRecord>()
  core.answers['share:update'] = () => answer.promise
  const updating = updateShare()
  // Returns at once because the first update has set `isBusy`, which is why only one
  // `share:update` is counted below.
  await updateShare()
  leave()
  leave = followWhoHasIt(OTHER)
  answer.resolve(shared('bo@x.example', 'cy@x.example'))
  await updating
  await whenKnown()
  expect(state()).toMatchObject({ share: null, isBusy: false })
  expect(core.asked.filter((channel) => channel === 'share:update')).toHaveLength(1)

  leave()
  leave = followWhoHasIt(PLAN)
  await whenKnown()
  // `share:revoke` has no answer yet, so this attempt fails: the share stays and `isBusy` is
  // released for the next try.
  await stopSharing()
  expect(state()).toMatchObject({ share: { id: 's1' }, isBusy: false })
  core.answers['share:revoke'] = () => {}
  await stopSharing()
  expect(state().share).toBeNull()
  // The first message shows that the update is still announced after its page was left, though its
  // record is dropped.
  expect(core.said).toEqual(['Shared copy updated', 'no answer', 'Stopped sharing'])
  leave()
  expect(state().target).toBeNull()
})

test('takes up notes that were sent for the open meeting, and keeps them when an earlier answer comes later', async () => {
  const leave = followWhoHasIt(MEETING)
  await whenKnown()
  // Meeting b isn't the open one, so the share with one recipient must stay.
  core.push('notes:sent', { pendingId: '1', meetingId: 'b', record: shared() })
  expect(state().share).toEqual(shared('bo@x.example'))
  core.push('notes:sent', { pendingId: '2', meetingId: 'a', record: shared('bo@x.example', 'cy@x.example') })
  expect(state().share?.recipients).toHaveLength(2)
  // They may have arrived although the answer was lost.
  core.push('notes:sent', { pendingId: '2', meetingId: 'a', error: 'The connection broke.' })
  // A push without a record makes the store ask again, and the status names only bo, so the two
  // recipients become one.
  await vi.waitFor(() => expect(state().share).toEqual(shared('bo@x.example')))
  leave()

  const late = Promise.withResolvers<ShareRecord | null>()
  core.answers['share:status'] = () => late.promise
  followWhoHasIt(MEETING)
  core.push('notes:sent', { pendingId: '3', meetingId: 'a', record: shared('bo@x.example') })
  late.resolve(null)
  // Lets the handlers of the late null run first; otherwise the check would pass before they could
  // overwrite the share.
  await new Promise((resolve) => setTimeout(resolve))
  expect(state()).toMatchObject({ share: shared('bo@x.example'), isKnown: true })
})

test('opens the dialog for the meeting that the user wants to share from another screen', () => {
  useApp.getState().openMeetingShare('b')
  // A seed for another meeting is left in place, so the call for b can still take it and clear it.
  takeShareSeed('a')
  expect(state().isDialogOpen).toBe(false)
  takeShareSeed('b')
  expect(state().isDialogOpen).toBe(true)
  expect(useApp.getState().shareMeetingSeed).toBeNull()
})
