/*
 * Tests which files and addresses a page can have opened. The simulated desktop notes in
 * `desk.seat.opened` what it is asked to open, so both tests compare that list, in order, with
 * what should have got through.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import type { Desk, TestPage } from '../../../platform/desk/desk.ts'
import { openAskingPage } from '../../../testing/asking-page.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'

useFreshHome()
let desk: Desk
let page: TestPage
beforeEach(() => {
  ;({ desk, page } = openAskingPage())
})

test('only files in the log folder are shown, and the main log for anything else', async () => {
  const logs = join(homedir(), '.ombrel/logs')
  mkdirSync(logs, { recursive: true })
  for (const name of ['main.log', 'daemon.log']) writeFileSync(join(logs, name), '')
  // The file exists, so only the check of its folder can keep it from being shown.
  writeFileSync(join(homedir(), 'secret.txt'), '')
  // Only the first of the six is an existing file in the log folder. The others, including the two
  // values that aren't text, each lead to the main log.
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
  // Only the web address is opened. The others leave no entry in the list, and their requests
  // don't fail either.
  for (const url of ['https://ombrel.app/help', 'file:///etc/passwd', 'javascript:alert(1)', null]) {
    await page.ask('bot:openUrl', url)
  }
  // The two known panes lead to three addresses in all, while 'constructor', a name that plain
  // objects inherit, leads to none.
  for (const pane of ['audio', 'input', 'constructor']) await page.ask('permissions:openPane', pane)
  const privacy = 'x-apple.systempreferences:com.apple.preference.security?Privacy_'
  expect(desk.seat.opened).toEqual([
    'https://ombrel.app/help',
    `${privacy}ScreenCapture`,
    `${privacy}ListenEvent`,
    `${privacy}Accessibility`,
  ])
})
