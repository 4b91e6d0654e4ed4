/*
 * Queues meeting notes, quits on a simulated desktop and answers the dialogs, then checks whether
 * the application has ended and what reached the gateway. Time is moved by hand, so the four
 * seconds for calling notes back pass only when a test says so.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { gateway, request, sends, useNotesToSend } from '../../testing/notes-to-send.ts'
import { setRunningWork } from '../foundation/running-work.ts'
import { cancelNotes, queueNotes } from '../sharing/notes/send-queue.ts'
import { isQuitting } from '../windows/quitting.ts'
import { watchQuit } from './quit.ts'

const present = useNotesToSend()
beforeEach(watchQuit)

const quit = () => present.desk.application.quit()
const hasEnded = () => present.desk.seat.ending() !== null
const question = () => {
  const dialogs = present.desk.seat.dialogs()
  // Answered dialogs no longer count, so this also proves that two questions never stand open
  // together.
  expect(dialogs).toHaveLength(1)
  return dialogs[0] as Extract<(typeof dialogs)[0], { kind: 'question' }>
}

/** Quits within the four seconds in which notes can be called back, and answers what Ombrel asks. */
async function quitAndSay(button: string): Promise<void> {
  queueNotes(request)
  vi.advanceTimersByTime(2000)
  quit()
  // The second attempt comes while the question is open and must not open another; `question()`
  // below would then find two.
  quit()
  // While the question is open, nothing is sent, however long the user thinks.
  vi.advanceTimersByTime(60_000)
  expect([hasEnded(), await sends()]).toEqual([false, []])
  const asked = question()
  expect(asked.question.detail).toContain('1 person')
  // The answer is the position of the button: 0 sends, 1 drops and 2 cancels.
  asked.answer(asked.question.buttons.indexOf(button))
}

test('"Send and quit" ends Ombrel once the notes are out', async () => {
  await quitAndSay('Send and quit')
  await vi.waitFor(() => expect(hasEnded()).toBe(true))
  expect(await sends()).toHaveLength(1)
})

test('"Don\'t send" ends Ombrel without sending the notes', async () => {
  await quitAndSay("Don't send")
  await vi.waitFor(() => expect(hasEnded()).toBe(true))
  expect(await sends()).toEqual([])
})

test('"Cancel" keeps Ombrel open, with another four seconds to call the notes back', async () => {
  await quitAndSay('Cancel')
  await vi.waitFor(() => expect(isQuitting()).toBe(false))
  // Two seconds had already passed before quitting. The wait starts anew after "Cancel", so
  // nothing goes out at 3999 ms and the notes go at 4000.
  vi.advanceTimersByTime(3999)
  expect(await sends()).toEqual([])
  vi.advanceTimersByTime(1)
  await vi.waitFor(async () => expect(await sends()).toHaveLength(1))
  expect(hasEnded()).toBe(false)
})

test('notes that were sent while Ombrel asked can be called back as well', async () => {
  queueNotes(request)
  quit()
  // These notes are queued while the question about the first is already open.
  const other = queueNotes({ ...request, meetingId: '2026-12-01/12-00-00_budget' })
  vi.advanceTimersByTime(2000)
  question().answer(2)
  await vi.waitFor(() => expect(isQuitting()).toBe(false))
  expect(cancelNotes(other.pendingId)).toBe(true)
  vi.advanceTimersByTime(10_000)
  // Ten seconds are more than enough for both, yet one request goes out: the second notes were
  // called back in time.
  await vi.waitFor(async () => expect(await sends()).toHaveLength(1))
  expect(present.desk.seat.notices()).toEqual([])
})

test('notes that could not be sent keep Ombrel open', async () => {
  await gateway.next({ path: '/v1/share', status: 400, json: { detail: 'too many people' } })
  await quitAndSay('Send and quit')
  // The user reads the server's own reason, with a capital letter.
  await vi.waitFor(() => expect(present.desk.seat.notices()).toMatchObject([{ body: 'Too many people' }]))
  await vi.waitFor(() => expect(isQuitting()).toBe(false))
  expect(hasEnded()).toBe(false)
})

test('users who do not want to wait for a slow server are told what that means, and are asked only once', async () => {
  // A summary in progress is a second reason to ask before quitting, which comes up at the end of
  // this test.
  setRunningWork({ summariesBeingWritten: ['2026-12-01/12-00-00_budget'] })
  await gateway.next({ path: '/v1/share', does: 'hang' })
  await quitAndSay('Send and quit')
  // A request counts as sent although the server never answers, so from here on the application is
  // waiting for it.
  await vi.waitFor(async () => expect(await sends()).toHaveLength(1))
  quit()
  expect(question().question.message).toBe('Ombrel is still sending your meeting notes.')
  // The first button keeps waiting, so the next attempt to quit may ask again.
  question().answer(0)
  // The earlier answer takes effect a moment later, and a quit before that opens no dialog.
  // `question()` then throws, and `waitFor` tries again.
  await vi.waitFor(() => {
    quit()
    question().answer(1)
  })
  await vi.waitFor(() => expect(question().question.message).toContain('meeting summary'))
  question().answer(1)
  await vi.waitFor(() => expect(hasEnded()).toBe(true))
})
