/*
 * Quits Ombrel while a share is running and checks how each of three endings decides whether it
 * closes: the share succeeds, it fails, or the user doesn't wait for it. Every test gets a new
 * desk with its own quit listeners.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createDesk, type Desk } from '../../platform/desk/desk.ts'
import { useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { lastingWork } from '../foundation/lasting-work.ts'
import { isQuitting } from '../windows/quitting.ts'
import { watchQuit } from './quit.ts'

useFreshHome()
let desk: Desk
beforeEach(() => {
  desk = createDesk()
  useDesktop(desk)
  watchQuit()
})

test.each<[what: string, ends: 'well' | 'badly' | 'never', isOver: boolean]>([
  ['ends Ombrel as soon as that is done', 'well', true],
  ['keeps Ombrel open when that fails, so that its page can say so', 'badly', false],
  ['ends Ombrel at once when the user does not want to wait', 'never', true],
])('quitting while something is shared %s', async (_, ends, isOver) => {
  const sharing = Promise.withResolvers<void>()
  lastingWork('share', () => sharing.promise).catch(() => {})
  desk.application.quit()
  // The quit is held back, but the user isn't asked yet, since the share may be over soon.
  expect([desk.seat.ending(), desk.seat.dialogs()]).toEqual([null, []])
  if (ends === 'never') {
    // The question comes only after a delay. Answer 1 is "Quit anyway".
    const question = await vi.waitUntil(() => desk.seat.dialogs()[0])
    if (question.kind === 'question') question.answer(1)
  }
  if (ends === 'well') sharing.resolve()
  if (ends === 'badly') sharing.reject(new Error('offline'))
  if (isOver) await vi.waitUntil(() => desk.seat.ending())
  else await vi.waitUntil(() => !isQuitting())
  expect(desk.seat.ending() !== null).toBe(isOver)
})
