/*
 * Tests the store of the meeting list against a fake core: reading it, reading it again after
 * events, and deleting from it. Each test starts with a freshly imported store that has already
 * loaded the meetings a and b, so a changed or unchanged list shows whether an answer was taken.
 * Messages shown to the user are collected in `core.said`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MeetingListItem } from '../../src/shared/contract/meetings.ts'
import { installFakeCore } from '../testing/fake-core.ts'

const meeting = (id: string) => ({ id }) as MeetingListItem

let core: ReturnType<typeof installFakeCore>
let list: typeof import('./known-meetings.ts')

beforeEach(async () => {
  vi.resetModules()
  core = installFakeCore({ 'meetings:list': () => [meeting('a'), meeting('b')] })
  list = await import('./known-meetings.ts')
  await list.loadMeetings()
})
// Restores the real clock even if a test with fake timers fails halfway.
afterEach(() => void vi.useRealTimers())

const shown = () => list.useMeetings.getState().meetings?.map(({ id }) => id)

test('ignores the answer to an older request', async () => {
  let answerFirst = (_: MeetingListItem[]) => {}
  core.answers['meetings:list'] = () => new Promise((resolve) => (answerFirst = resolve))
  const first = list.loadMeetings()
  core.answers['meetings:list'] = () => [meeting('new')]
  await list.loadMeetings()
  // The older request is answered only after the newer one has finished, so "old" must not replace
  // "new".
  answerFirst([meeting('old')])
  await first
  expect(shown()).toEqual(['new'])
})

test('keeps the list when the core does not answer', async () => {
  vi.useFakeTimers()
  // This promise never settles, so awaiting the load below ends only because loading gives up by
  // itself within the 10 seconds.
  core.answers['meetings:list'] = () => new Promise(() => {})
  const load = list.loadMeetings()
  await vi.advanceTimersByTimeAsync(10_000)
  await load
  expect([shown(), list.useMeetings.getState().hasFailed]).toEqual([['a', 'b'], true])
})

test('reads the list again after a new summary, and after notes were sent', async () => {
  const end = list.followMeetings()
  core.answers['meetings:list'] = () => [meeting('a')]
  core.push('meetings:summaryUpdated', { id: 'b' })
  await vi.waitFor(() => expect(shown()).toEqual(['a']))
  core.answers['meetings:list'] = () => [meeting('b')]
  // The notes were sent with an error here, and the list is read again all the same.
  core.push('notes:sent', { pendingId: '1', meetingId: 'b', error: 'No network' })
  await vi.waitFor(() => expect(shown()).toEqual(['b']))
  end()
})

test('deletes a meeting only once, however often the button is pressed', async () => {
  // The list loses the meeting only once the core was asked to delete it, so seeing just b proves
  // that it was read again afterwards.
  core.answers['meetings:delete'] = () => {
    core.answers['meetings:list'] = () => [meeting('b')]
  }
  list.useMeetings.setState({ askedToDelete: 'a' })
  // Both calls start before either is answered, like a double click. Only one may reach the core,
  // and only one message may appear.
  await Promise.all([list.deleteMeeting('a'), list.deleteMeeting('a')])
  expect(core.asked.filter((channel) => channel === 'meetings:delete')).toHaveLength(1)
  expect(shown()).toEqual(['b'])
  expect(list.useMeetings.getState()).toMatchObject({ askedToDelete: null, deleting: null })
  expect(core.said).toEqual(['Meeting deleted'])
})

test('keeps a meeting that must not be deleted, and says why', async () => {
  const reason = 'This meeting is still recording — end it before deleting.'
  core.answers['meetings:delete'] = () => {
    // Electron puts such a prefix before errors from the main process. The user must see the bare
    // reason without it.
    throw new Error(`Error invoking remote method 'meetings:delete': Error: ${reason}`)
  }
  await list.deleteMeeting('a')
  expect([shown(), core.said]).toEqual([['a', 'b'], [reason]])
  expect(list.useMeetings.getState().deleting).toBeNull()
})
