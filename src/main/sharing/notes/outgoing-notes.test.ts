import { expect, test } from 'vitest'
import { createDesk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { storeMeeting, writeData } from '../../../testing/stored-meeting.ts'
import { conversation } from '../../chat/conversation.ts'
import { recordOutgoing, tellInterruptedNotes } from './outgoing-notes.ts'

useFreshHome()

test('after a crash the user is told once which notes were not sent, and which ones may have been', async () => {
  const desk = createDesk()
  useDesktop(desk)
  for (const id of ['a', 'b', 'c']) storeMeeting(`2026-12-01/${id}`, { title: `Meeting\n${id}` })
  writeData('data/outgoing-notes.json', {
    '2026-12-01/a': { stage: 'waiting' },
    '2026-12-01/b': { stage: 'sending' },
    '2026-12-01/deleted': { stage: 'waiting' },
  })
  // Still being sent by this run of the application.
  recordOutgoing('2026-12-01/c', 'waiting')
  await tellInterruptedNotes()
  await tellInterruptedNotes()
  const told = [
    expect.stringMatching(/“Meeting a” went out, so nobody got them/),
    expect.stringMatching(/“Meeting b”, so they may have arrived/),
  ]
  expect(desk.seat.notices().map(({ body }) => body)).toEqual(told)
  expect((await conversation()).rows.map(({ content }) => content)).toEqual(told)
})
