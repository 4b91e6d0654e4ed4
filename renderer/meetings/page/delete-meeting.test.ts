/*
 * Runs the deletion against a fake core and real stores, and checks what the page, the open
 * meeting and the list hold afterwards. Each test starts with meeting "a" open in a list of three,
 * and sets the core's answer before it deletes.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { MeetingListItem } from '../../../src/shared/contract/meetings.ts'
import { installFakeCore } from '../../testing/fake-core.ts'
import { installFakeStorage } from '../../testing/fake-storage.ts'

let core: ReturnType<typeof installFakeCore>
let deleteThisMeeting: typeof import('./delete-meeting.ts').deleteThisMeeting
let usePage: typeof import('./page-state.ts').usePage
let useApp: typeof import('../../app/store.ts').useApp
let useMeetings: typeof import('../known-meetings.ts').useMeetings

beforeEach(async () => {
  // The stores live in their modules. Only imports that come after this reset get new ones, and
  // they share them with each other, which a static import at the top would not.
  vi.resetModules()
  core = installFakeCore({})
  ;({ deleteThisMeeting } = await import('./delete-meeting.ts'))
  ;({ usePage } = await import('./page-state.ts'))
  ;({ useApp } = await import('../../app/store.ts'))
  ;({ useMeetings } = await import('../known-meetings.ts'))
  useApp.getState().openMeeting('a')
  usePage.setState({ id: 'a' })
  useMeetings.setState({ meetings: ['a', 'b', 'c'].map((id) => ({ id }) as MeetingListItem) })
})

const listed = () => useMeetings.getState().meetings?.map(({ id }) => id)

test('keeps a meeting that must not be deleted, and says why', async () => {
  const reason = 'This meeting is still recording — end it before deleting.'
  core.answers['meetings:delete'] = () => {
    // Electron wraps an error from the main process in this way. The page must show the reason
    // alone.
    throw new Error(`Error invoking remote method 'meetings:delete': Error: ${reason}`)
  }
  await deleteThisMeeting()
  expect(usePage.getState()).toMatchObject({ saveError: reason, isDeleting: false })
  expect(useApp.getState().selectedMeetingId).toBe('a')
})

test('returns to the list after a deletion, unless another meeting is open by then', async () => {
  const slow = Promise.withResolvers<void>()
  core.answers['meetings:delete'] = () => slow.promise
  const deleting = deleteThisMeeting()
  // Returns at once because `isDeleting` is already set, so the core is asked only once.
  await deleteThisMeeting()
  useApp.getState().openMeeting('b')
  usePage.setState({ id: 'b' })
  slow.resolve()
  await deleting
  expect(core.asked).toEqual(['meetings:delete'])
  expect(useApp.getState().selectedMeetingId).toBe('b')
  expect(listed()).toEqual(['b', 'c'])

  // The promise is already resolved, so this deletion of "b" needs no second `resolve`. The page
  // still shows "b" at its end, and therefore closes.
  await deleteThisMeeting()
  expect(useApp.getState().selectedMeetingId).toBeNull()
  expect(listed()).toEqual(['c'])
})

test('forgets what was typed on the page of a deleted meeting', async () => {
  const storage = installFakeStorage()
  core.answers['meetings:delete'] = () => {}
  // Imported only now, so that it writes to the same `usePage` as the deletion.
  const { typeNotes } = await import('./editing/notes-edit.ts')
  typeNotes('Between us')
  expect([...storage.values()].join()).toContain('Between us')
  await deleteThisMeeting()
  expect([...storage.values()].join()).not.toContain('Between us')
})
