import { beforeEach, expect, test, vi } from 'vitest'
import { installFakeCore } from '../../testing/fake-core.ts'

let core: ReturnType<typeof installFakeCore>
let deleteThisMeeting: typeof import('./delete-meeting.ts').deleteThisMeeting
let usePage: typeof import('./page-state.ts').usePage
let useApp: typeof import('../../app/store.ts').useApp

beforeEach(async () => {
  vi.resetModules()
  core = installFakeCore({})
  ;({ deleteThisMeeting } = await import('./delete-meeting.ts'))
  ;({ usePage } = await import('./page-state.ts'))
  ;({ useApp } = await import('../../app/store.ts'))
  useApp.getState().openMeeting('a')
  usePage.setState({ id: 'a' })
})

test('a meeting that may not be deleted says why and stays', async () => {
  const reason = 'This meeting is still recording — end it before deleting.'
  core.answers['meetings:delete'] = () => {
    throw new Error(`Error invoking remote method 'meetings:delete': Error: ${reason}`)
  }
  await deleteThisMeeting()
  expect(usePage.getState()).toMatchObject({ saveError: reason, isDeleting: false })
  expect(useApp.getState().selectedMeetingId).toBe('a')
})

test('the page is left, unless it shows another meeting by then', async () => {
  const deleted: string[] = []
  const slow = Promise.withResolvers<void>()
  core.answers['meetings:delete'] = () => slow.promise
  const deleting = deleteThisMeeting((id) => deleted.push(id))
  await deleteThisMeeting()
  useApp.getState().openMeeting('b')
  usePage.setState({ id: 'b' })
  slow.resolve()
  await deleting
  expect(core.asked).toEqual(['meetings:delete'])
  expect(useApp.getState().selectedMeetingId).toBe('b')

  await deleteThisMeeting((id) => deleted.push(id))
  expect(useApp.getState().selectedMeetingId).toBeNull()
  expect(deleted).toEqual(['a', 'b'])
})
