/*
 * Drives the requests for meetings and notes as a page would, on a fresh home and a simulated
 * desktop with prepared answers of the local service. The first test takes one stored meeting
 * through its life up to its deletion; its steps build on each other, so their order matters. The
 * second checks how notes travel between two windows.
 */
import { beforeEach, expect, test } from 'vitest'
import { createDesk, type TestPage } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { storeMeeting, writeData } from '../../../testing/stored-meeting.ts'
import { changeSettings } from '../../foundation/settings.ts'
import { showLiveWindow } from '../../windows/live-window.ts'
import { createMainWindow } from '../../windows/main-window.ts'
import { registerRequests } from './register.ts'

useFreshHome()
useLocalPrograms()

let desk: ReturnType<typeof createDesk>
let page: TestPage
beforeEach(() => {
  desk = createDesk()
  useDesktop(desk)
  registerRequests()
  createMainWindow()
  // The main window is the first one created, so it stands at index 0.
  page = desk.seat.openPage(desk.windows.all()[0]!)
})

const ID = '2026-09-16/10-00-00_sync'

test('a page can list, open, rename, find and delete meetings', async () => {
  storeMeeting(
    ID,
    { started_at: new Date().toISOString() },
    {
      'transcript.md': '## mic\n\nThe warehouse',
      'invite.json': { isTitled: true, invitees: [{ email: 'a@b.co' }] },
    },
  )
  expect(await page.ask('meetings:list')).toMatchObject([{ id: ID, invited: 1 }])
  // With the offer switched off, the count of invitees must vanish from the list, although the
  // invitation is still stored.
  changeSettings({ notesOffer: false })
  // The key has to match what `sourceKeyOf` makes of the meeting, or the list won't mark its notes
  // as shared.
  writeData('data/shares.json', { s: { sourceKey: `meeting:${ID}`, recipients: ['a@b.co'] } })
  expect(await page.ask('meetings:list', 5)).toMatchObject([
    { id: ID, invited: undefined, notesShared: true },
  ])
  await page.ask('meetings:setTitle', ID, 'Warehouse')
  expect(await page.ask('meetings:get', ID)).toMatchObject({
    title: 'Warehouse',
    segments: [{ channel: 'mic' }],
  })
  expect(await page.ask('meetings:head', ID)).toMatchObject({ title: 'Warehouse', segments: undefined })
  expect(await page.ask('meetings:search', { query: 'warehouse' })).toMatchObject([{ id: ID }])
  // A search without any input finds nothing instead of failing.
  expect(await page.ask('meetings:search')).toEqual([])

  // While the service names this meeting as active, it can't be deleted. The 503 below shows that
  // a failing service doesn't block the deletion.
  answer('GET /v1/note-taker/audio/active', { body: { sessions: [{ session_id: ID }] } })
  await expect(page.ask('meetings:delete', ID)).rejects.toThrow('This meeting is still recording')
  answer('GET /v1/note-taker/audio/active', { status: 503 })
  await page.ask('meetings:delete', ID)
  expect(await page.ask('meetings:list')).toEqual([])
  // A missing id is refused, not answered with an empty result.
  await expect(page.ask('meetings:get')).rejects.toThrow('unsafe session id rejected')
})

test('notes that are written in one window reach the others', async () => {
  storeMeeting(ID)
  showLiveWindow()
  // The live window was opened after the main window, hence index 1.
  const live = desk.seat.openPage(desk.windows.all()[1]!)
  await live.ask('recording:saveNotes', ID, 'Ask Mia')
  expect(await page.ask('recording:readNotes', ID)).toBe('Ask Mia')
  expect(page.received).toContainEqual(['recording:notesChanged', { id: ID, text: 'Ask Mia' }])
  // The window that wrote the notes must not get its own change back as an event.
  expect(live.received.map(([event]) => event)).not.toContain('recording:notesChanged')
})
