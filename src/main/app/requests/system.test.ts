/*
 * Tests the system requests through a page and looks at the effects on a simulated desk: what was
 * opened, which errors came back and what the main window received. Each test starts with a fresh
 * desk and asking page.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import type { Desk, TestPage } from '../../../platform/desk/desk.ts'
import { openAskingPage } from '../../../testing/asking-page.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { beginWork, setRunningWork } from '../../foundation/running-work.ts'
import { getMainWindow, mainPageReady } from '../../windows/main-window.ts'

useFreshHome()
useLocalPrograms()
let desk: Desk
let page: TestPage
beforeEach(() => {
  ;({ desk, page } = openAskingPage())
})

test('only files in the log folder are shown, and the main log for anything else', async () => {
  const logs = join(homedir(), '.ombrel/logs')
  mkdirSync(logs, { recursive: true })
  for (const name of ['main.log', 'daemon.log']) writeFileSync(join(logs, name), '')
  // This file has to exist. Otherwise the check for existence alone would lead to the main log,
  // and the test would prove nothing about the folder.
  writeFileSync(join(homedir(), 'secret.txt'), '')
  const asked = [
    join(logs, 'daemon.log'),
    join(logs, 'missing.log'),
    join(logs, '../../secret.txt'),
    join(homedir(), 'secret.txt'),
    undefined,
    { path: 'x' },
  ]
  for (const path of asked) await page.ask('bot:revealLog', path)
  const main = join(logs, 'main.log')
  expect(desk.seat.opened).toEqual([join(logs, 'daemon.log'), main, main, main, main, main])
})

test('pages can open web addresses and the panes of the system settings', async () => {
  // One address out of four is opened; the file, the script and null leave no trace in the list
  // below.
  for (const url of ['https://ombrel.app/help', 'file:///etc/passwd', 'javascript:alert(1)', null]) {
    await page.ask('bot:openUrl', url)
  }
  // 'constructor' is no pane but a key that plain objects inherit, so a careless lookup in an
  // object would find a function.
  for (const pane of ['audio', 'input', 'constructor']) await page.ask('permissions:openPane', pane)
  const privacy = 'x-apple.systempreferences:com.apple.preference.security?Privacy_'
  expect(desk.seat.opened).toEqual([
    'https://ombrel.app/help',
    `${privacy}ScreenCapture`,
    `${privacy}ListenEvent`,
    `${privacy}Accessibility`,
  ])
})

test('the local service is not restarted while it is needed', async () => {
  // Makes the local service reachable, which the refusal depends on.
  answer('GET /health', {})
  const endDictation = beginWork('dictation')
  const refusal = (running: string) => `${running} — end it first, then restart.`
  await expect(page.ask('daemon:restart')).rejects.toThrow(refusal('A dictation is still running'))
  endDictation()
  // Either flag is enough for a refusal, so they are set one at a time.
  for (const work of ['isRecording', 'isStartInFlight'] as const) {
    setRunningWork({ [work]: true })
    await expect(page.ask('daemon:restart')).rejects.toThrow(refusal('A meeting is being recorded'))
    setRunningWork({ [work]: false })
  }
})

test('work handed over from the popover reaches a main window that opens only now', async () => {
  const handoff = { meetingId: 'm1', meetingTitle: 'Plan', prompt: 'Load it' }
  // The extra field must not arrive: the main window is expected to get the three known ones.
  await page.ask('win:openHandoff', { ...handoff, other: 1 })
  const main = getMainWindow()!
  const mainPage = desk.seat.openPage(desk.windows.all().find((window) => window.id === main.id)!)
  // The message was sent before this page existed; it is delivered once the page reports that it
  // is ready.
  mainPageReady(main)
  expect(mainPage.received).toEqual([['open-handoff', handoff]])
})
