import { beforeEach, expect, test, vi } from 'vitest'
import type { NotesSent } from '../../../shared/contract/notes.ts'
import { gateway, ID, request, sends, useNotesToSend } from '../../../testing/notes-to-send.ts'
import { readData } from '../../../testing/stored-meeting.ts'
import { setRunningWork } from '../../foundation/running-work.ts'
import { lastSentNotes } from '../../meetings/notes-offer.ts'
import { createMainWindow } from '../../windows/main-window.ts'
import { cancelNotes, pendingNotesOf, queueNotes } from './send-queue.ts'

const present = useNotesToSend()

let received: [channel: string, ...payload: unknown[]][]
beforeEach(() => {
  createMainWindow()
  received = present.desk.seat.openPage(present.desk.windows.all()[0]!).received
})

const outcome = () =>
  vi.waitFor(() => {
    const [, sent] = received.find(([channel]) => channel === 'notes:sent') ?? []
    expect(sent).toBeDefined()
    return sent as NotesSent
  })
const notices = () => present.desk.seat.notices().map(({ title, body }) => [title, body])

test('notes are sent after four seconds, once to each of the chosen people', async () => {
  const recipients = [' Ann@a.example', 'ben@a.example', 'ann@A.example ', ' ']
  const pending = queueNotes({ ...request, recipients, message: 'x'.repeat(600), copyToSelf: true })
  expect(pending).toMatchObject({ meetingId: ID, count: 2 })
  expect(received).toEqual([['notes:queued', pending]])
  expect(() => queueNotes(request)).toThrow('These notes are already on their way.')
  vi.advanceTimersByTime(3999)
  expect(pendingNotesOf(ID)).toEqual(pending)
  const recorded = () => JSON.parse(readData('data/outgoing-notes.json'))
  expect(recorded()).toEqual({ [ID]: { stage: 'waiting' } })
  vi.advanceTimersByTime(1)
  expect(pendingNotesOf(ID)).toMatchObject({ sending: true })
  // After a crash, the next start reads this and tells the user.
  expect(recorded()).toEqual({ [ID]: { stage: 'sending' } })
  // The notes can no longer be cancelled, and can't be sent again before the first sending has ended.
  expect(cancelNotes(pending.pendingId)).toBe(false)
  expect(() => queueNotes(request)).toThrow('These notes are already on their way.')

  expect(await outcome()).toMatchObject({
    pendingId: pending.pendingId,
    record: { recipients: ['ann@a.example', 'ben@a.example'], notesEmail: true },
  })
  expect(await sends()).toMatchObject([
    {
      recipients: ['ann@a.example', 'ben@a.example'],
      message: 'x'.repeat(500),
      copy_to_self: true,
      // The user has not typed a name, so the name of their account is used.
      email_notes: { actions: [{ owner: 'Maya', task: 'Draft the price list' }] },
    },
  ])
  expect(lastSentNotes(ID)).toEqual({ sections: request.sections, lang: 'en' })
  expect([pendingNotesOf(ID), notices()]).toEqual([null, []])
})

test('notes can’t be sent while the account is changing', async () => {
  setRunningWork({ isAccountChanging: true })
  expect(() => queueNotes(request)).toThrow('changing accounts')
  setRunningWork({ isAccountChanging: false })
  expect(pendingNotesOf(ID)).toBeNull()
})

test('notes that the user cancels are not sent, and can be sent later', async () => {
  const { pendingId } = queueNotes(request)
  vi.advanceTimersByTime(3999)
  expect(cancelNotes(pendingId)).toBe(true)
  expect(cancelNotes(pendingId)).toBe(false)
  expect(received.at(-1)).toMatchObject(['notes:cancelled', { pendingId }])
  vi.advanceTimersByTime(10_000)
  expect(await sends()).toEqual([])
  queueNotes(request)
  vi.advanceTimersByTime(4000)
  expect(await outcome()).toHaveProperty('record')
  expect(await sends()).toHaveLength(1)
  expect(JSON.parse(readData('data/outgoing-notes.json'))).toEqual({})
})

test.each([
  [
    'notes that only go to the user',
    { status: 400, json: { detail: 'name at least one person besides yourself' } },
    /^That's your own address/,
  ],
  [
    'notes that the gateway refuses',
    { status: 400, json: { detail: 'at most 50 people' } },
    /^At most 50 people$/,
  ],
  // The notes may have arrived, and would arrive twice if the user sent them again.
  [
    'notes that may have been sent, since the gateway didn’t answer',
    { does: 'reset' as const },
    /may have arrived/,
  ],
])('the user is told about %s', async (_, reply, message) => {
  await gateway.next({ path: '/v1/share', ...reply })
  queueNotes(request)
  vi.advanceTimersByTime(4000)
  expect((await outcome()).error).toMatch(message)
  expect(notices()).toEqual([["Couldn't send the notes", expect.stringMatching(message)]])
  expect([pendingNotesOf(ID), lastSentNotes(ID)]).toEqual([null, null])
})

test('the user is told how many people did not get their email', async () => {
  const people = ['a', 'b', 'c'].map((email) => ({ email, sent_at: email === 'a' ? '2026-12-01' : null }))
  await gateway.next({
    path: '/v1/share',
    json: { id: '1', source_key: `meeting:${ID}`, recipients: [], people },
  })
  queueNotes(request)
  vi.advanceTimersByTime(4000)
  await outcome()
  expect(notices()).toEqual([
    ['Some notes emails didn’t go', "2 emails didn’t go — open the meeting's Share to send again."],
  ])
})
