/*
 * Runs the real quit listeners against a simulated desktop and a simulated notes gateway, with a
 * clock that the tests move by hand. A test starts some work, quits, answers the dialog that is
 * open and then checks whether Ombrel has ended, stays open or asks something else. All of them
 * work through `ombrel`, the modules loaded for that one test, and `present.desk`, which records
 * dialogs, notices and the end of the application. What a quit does next often follows only after
 * a few promises have settled, so most outcomes are polled for with `vi.waitFor` or
 * `vi.waitUntil`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { gateway, request, sends, useNotesToSend } from '../../testing/notes-to-send.ts'

const present = useNotesToSend()
let ombrel: Awaited<ReturnType<typeof startOmbrel>>
beforeEach(async () => {
  ombrel = await startOmbrel()
})

/** Ombrel remembers until its end what the user doesn't want to wait for, so each test starts it anew. */
async function startOmbrel() {
  // Also resets `desktop.ts`, so the desk has to be set in the newly imported copy, and before
  // `watchQuit` registers its listeners there.
  vi.resetModules()
  const { useDesktop } = await import('../../platform/desktop.ts')
  useDesktop(present.desk)
  const { watchQuit } = await import('./quit.ts')
  watchQuit()
  return {
    ...(await import('../dictation/current-dictation.ts')),
    ...(await import('../dictation/dictation-history.ts')),
    ...(await import('../foundation/running-work.ts')),
    ...(await import('../sharing/notes/send-queue.ts')),
    ...(await import('../summaries/being-written.ts')),
    ...(await import('../windows/quitting.ts')),
  }
}

const quit = () => present.desk.application.quit()
const hasEnded = () => present.desk.seat.ending() !== null
/**
 * Each call also checks that exactly one dialog is open. It throws when there is none, which makes
 * it usable inside `vi.waitFor` to wait for a question.
 */
const question = () => {
  const dialogs = present.desk.seat.dialogs()
  expect(dialogs).toHaveLength(1)
  return dialogs[0] as Extract<(typeof dialogs)[0], { kind: 'question' }>
}

/**
 * The promise never settles, so the summary stays under way until the test ends and only the
 * user's answer can get past it.
 */
function writeSummary(): void {
  void ombrel.whileWriting('2026-12-01/12-00-00_budget', () => new Promise(() => {}))
}

/** Quits within the four seconds in which notes can be called back, and answers what Ombrel asks. */
async function quitAndSay(button: string): Promise<void> {
  ombrel.queueNotes(request)
  // Half of the four seconds is used up here, which lets the test of "Cancel" tell a new period
  // from the rest of the old one.
  vi.advanceTimersByTime(2000)
  quit()
  // The second quit finds the same reason still awaited and a question already open, so it must
  // not open another.
  quit()
  // While the question is open, nothing is sent, however long the user thinks.
  vi.advanceTimersByTime(60_000)
  expect([hasEnded(), await sends()]).toEqual([false, []])
  const asked = question()
  expect(asked.question.detail).toContain('1 person')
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
  await vi.waitFor(() => expect(ombrel.isQuitting()).toBe(false))
  // Counted from the answer, not from the moment of queueing: with only the remaining two seconds,
  // the notes would have gone out by now.
  vi.advanceTimersByTime(3999)
  expect(await sends()).toEqual([])
  vi.advanceTimersByTime(1)
  await vi.waitFor(async () => expect(await sends()).toHaveLength(1))
  expect(hasEnded()).toBe(false)
})

test('notes that were sent while Ombrel asked can be called back as well', async () => {
  ombrel.queueNotes(request)
  quit()
  // Queued after the quit has begun, so these notes are not part of what the open question
  // counted.
  const other = ombrel.queueNotes({ ...request, meetingId: '2026-12-01/12-00-00_budget' })
  vi.advanceTimersByTime(2000)
  // 2 is "Cancel", the third button.
  question().answer(2)
  await vi.waitFor(() => expect(ombrel.isQuitting()).toBe(false))
  expect(ombrel.cancelNotes(other.pendingId)).toBe(true)
  vi.advanceTimersByTime(10_000)
  // One of the two was called back, so exactly one goes out, however much time passes.
  await vi.waitFor(async () => expect(await sends()).toHaveLength(1))
  expect(present.desk.seat.notices()).toEqual([])
})

test('notes that could not be sent keep Ombrel open', async () => {
  // The refusal makes sending fail, so the quit is given up and Ombrel stays open with a notice.
  await gateway.next({ path: '/v1/share', status: 400, json: { detail: 'too many people' } })
  await quitAndSay('Send and quit')
  await vi.waitFor(() => expect(present.desk.seat.notices()).toMatchObject([{ body: 'Too many people' }]))
  await vi.waitFor(() => expect(ombrel.isQuitting()).toBe(false))
  expect(hasEnded()).toBe(false)
})

test('users who do not want to wait for a slow server are told what that means, and are asked only once', async () => {
  // Notes come before summaries in the list of reasons, so the summary plays no part until the
  // notes have been overruled.
  writeSummary()
  await gateway.next({ path: '/v1/share', does: 'hang' })
  await quitAndSay('Send and quit')
  // The request has reached the server but gets no reply, so Ombrel is now waiting without any
  // question on the screen.
  await vi.waitFor(async () => expect(await sends()).toHaveLength(1))
  quit()
  expect(question().question.message).toBe('Ombrel is still sending your meeting notes.')
  question().answer(0)
  // "Wait" clears the open question only a moment later. Until then, another quit shows no dialog
  // and `question()` throws, so both steps are repeated until the question is back.
  await vi.waitFor(() => {
    quit()
    question().answer(1)
  })
  // "Quit anyway" overrules the notes alone. The quit starts again, skips them and stops at the
  // summary; after the second "Quit anyway" nothing is left to wait for, and the notes aren't
  // asked about again.
  await vi.waitFor(() => expect(question().question.message).toContain('meeting summary'))
  question().answer(1)
  await vi.waitFor(() => expect(hasEnded()).toBe(true))
})

test.each<[what: string, ends: 'well' | 'badly' | 'never', isOver: boolean]>([
  ['ends Ombrel as soon as that is done', 'well', true],
  ['keeps Ombrel open when that fails, so that its page can say so', 'badly', false],
  ['ends Ombrel at once when the user does not want to wait', 'never', true],
])('quitting while something is shared %s', async (_, ends, isOver) => {
  const sharing = Promise.withResolvers<void>()
  // The caller gets the failure as well. Without the empty `catch`, the case that fails would
  // leave an unhandled rejection.
  ombrel.lastingWork('share', () => sharing.promise).catch(() => {})
  quit()
  expect([hasEnded(), present.desk.seat.dialogs()]).toEqual([false, []])
  // Exactly the time after which a share is asked about. Before that, the quit waits silently.
  vi.advanceTimersByTime(2000)
  expect(question().question.message).toBe('Ombrel is still sharing something.')
  if (ends === 'well') sharing.resolve()
  else if (ends === 'badly') sharing.reject(new Error('offline'))
  else question().answer(1)
  if (isOver) await vi.waitUntil(hasEnded)
  else await vi.waitUntil(() => !ombrel.isQuitting())
  // No dialog may be left in any case: when the work ends by itself, the question that is still
  // open has to be withdrawn.
  expect([hasEnded(), present.desk.seat.dialogs()]).toEqual([isOver, []])
})

test('Ombrel quits by itself when the summary is written before the user has answered', async () => {
  const written = Promise.withResolvers<void>()
  void ombrel.whileWriting('2026-12-01/12-00-00_budget', () => written.promise)
  quit()
  // A summary is asked about at once, without the two seconds that a share gets.
  expect(question().question.message).toBe('Ombrel is still writing a meeting summary.')
  written.resolve()
  await vi.waitUntil(hasEnded)
  expect(present.desk.seat.dialogs()).toEqual([])
})

test('quitting waits for a dictation, a share and a summary that run together, with one question at a time', async () => {
  writeSummary()
  const sharing = Promise.withResolvers<void>()
  void ombrel.lastingWork('share', () => sharing.promise)
  // A dictation with finished words that haven't been stored yet. Saving them is the first reason
  // to wait, and it never leads to a question.
  ombrel.newDictation('fix', null).finished = 'Call Lena back'
  quit()
  expect([hasEnded(), present.desk.seat.dialogs()]).toEqual([false, []])
  await vi.waitUntil(() => present.desk.seat.dialogs()[0])
  // By the time the share is asked about, the words must already be in the history, since each
  // reason is settled before the next one is looked at.
  expect(ombrel.listHistory()).toMatchObject([{ result: 'Call Lena back' }])
  expect(question().question.message).toBe('Ombrel is still sharing something.')
  sharing.resolve()
  await vi.waitFor(() =>
    expect(question().question.message).toBe('Ombrel is still writing a meeting summary.'),
  )
  // Quitting again while the summary's question is open must not add a second dialog; `question()`
  // would fail on two.
  quit()
  // For a summary, "Wait" calls the quit off instead of leaving it pending, so the user has to
  // quit again below.
  question().answer(0)
  await vi.waitUntil(() => !ombrel.isQuitting())
  expect([hasEnded(), present.desk.seat.dialogs()]).toEqual([false, []])

  quit()
  question().answer(1)
  await vi.waitUntil(hasEnded)
})
