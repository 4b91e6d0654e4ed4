/*
 * Checks that a reminder asked for without a main window doesn't use up its key, and that a key
 * whose notice was sent stays silent afterwards, even when the text differs.
 */
import { expect, test } from 'vitest'
import { createDesk } from '../../platform/desk/desk.ts'
import { useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { createMainWindow, mainPageReady } from './main-window.ts'
import { nudgePermission } from './permission-nudge.ts'

useFreshHome()

test('each reminder is shown once, and one that nobody could see is shown later', () => {
  const desk = createDesk()
  useDesktop(desk)
  nudgePermission('rec-mic', 'The microphone is off.')

  const window = createMainWindow()
  const page = desk.seat.openPage(desk.windows.all()[0]!)
  mainPageReady(window)
  // The first call found no window and returned before it recorded the key, so nothing waits for
  // this page.
  expect(page.received).toEqual([])
  nudgePermission('rec-mic', 'The microphone is off.')
  nudgePermission('rec-mic', 'The microphone is still off.')
  nudgePermission('dictation-ax', 'Dictation needs accessibility.')
  expect(page.received).toEqual([
    ['permissions:nudge', 'The microphone is off.'],
    ['permissions:nudge', 'Dictation needs accessibility.'],
  ])
})
