/*
 * Tests that a handoff isn't lost when no main window has loaded its page yet.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Desk, TestPage } from '../../../platform/desk/desk.ts'
import { openAskingPage } from '../../../testing/asking-page.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { getMainWindow, mainPageReady } from '../../windows/main-window.ts'

useFreshHome()
let desk: Desk
let page: TestPage
beforeEach(() => {
  ;({ desk, page } = openAskingPage())
})

test('work handed over from the popover reaches a main window that opens only now', async () => {
  const handoff = { meetingId: 'm1', meetingTitle: 'Plan', prompt: 'Load it' }
  // The extra field `other` must not reach the main window, which the exact comparison at the end
  // checks.
  await page.ask('win:openHandoff', { ...handoff, other: 1 })
  const main = getMainWindow()!
  const mainPage = desk.seat.openPage(desk.windows.all().find((window) => window.id === main.id)!)
  // Only now does the page count as ready, and the message kept for it is delivered.
  mainPageReady(main)
  expect(mainPage.received).toEqual([['open-handoff', handoff]])
})
