// Ombrel as an application on a Mac, started with `npm start`. A stand-in takes the place of Electron.

import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { type Browser, chromium } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { findBrowser } from '../scripts/browser.ts'
import { makeOwnFolder, removeOwnFolder } from '../src/testing/own-folder.ts'
import { type Mac, startMac } from '../stand-ins/electron/mac.ts'
import type { ShownWindow } from '../stand-ins/electron/shown-window.ts'
import { agentsEnvironment, helperPrints, MAYA } from '../stand-ins/testing.ts'
import { endWithTests } from './ombrel.ts'
import { fillIn } from './signing-in.ts'

const PATIENCE_MS = 30_000

const home = makeOwnFolder('electron')
let browser: Browser
let mac: Mac
/** A language model that never answers, so that the summary is still being written when Ombrel quits. */
let model: Server
let command: ChildProcess

beforeAll(async () => {
  process.env.HOME = home
  browser = await chromium.launch({
    executablePath: findBrowser()!,
    args: ['--allow-file-access-from-files'],
  })
  mac = await startMac(await browser.newContext())
  model = createServer(() => {}).listen(0, '127.0.0.1')
  await once(model, 'listening')
  command = start()
})

function start(...links: string[]): ChildProcess {
  const started = spawn('npm', ['start', '--', '--application', ...links], {
    cwd: join(import.meta.dirname, '..'),
    env: {
      ...process.env,
      ...mac.environment,
      OMBREL_MODEL_URL: `http://127.0.0.1:${(model.address() as AddressInfo).port}`,
      OMBREL_STAND_IN_CONVERSATION: '1-harborline-pilot',
      OMBREL_STAND_IN_PACE: '40',
      ...agentsEnvironment,
      CI: '1',
    },
    // Starts a process group as a terminal does, so that Ctrl+C reaches all processes of the command.
    detached: true,
    stdio: ['ignore', 'ignore', 'inherit'],
  })
  endWithTests(started)
  return started
}

beforeEach(({ onTestFailed }) => {
  onTestFailed(async () => {
    const { page } = await mac.window()
    console.error(await page.locator('body').innerText({ timeout: 5000 }).catch(String))
    console.error(readFileSync(join(home, '.ombrel', 'logs', 'main.log'), 'utf8'))
  })
})

afterEach(() => expect(mac.faults).toEqual([]))

afterAll(async () => {
  if (command && command.exitCode === null && !command.signalCode) process.kill(-command.pid!, 'SIGKILL')
  await mac?.close()
  await browser?.close()
  model?.closeAllConnections()
  model?.close()
  removeOwnFolder(home)
})

async function signIn(): Promise<void> {
  const { page } = await mac.window()
  const before = mac.visited.length
  await page.getByRole('button', { name: 'Sign in with browser' }).click()
  await fillIn(await vi.waitUntil(() => mac.visited[before], PATIENCE_MS), MAYA)
}

async function atHome(): Promise<ShownWindow> {
  const main = await mac.window()
  await main.page.getByRole('heading', { name: /^Good / }).waitFor()
  return main
}

const seen = (window: ShownWindow, isSeen = true) => vi.waitUntil(() => window.isSeen === isSeen, PATIENCE_MS)

test('the user can log out and sign in again', async () => {
  await signIn()
  const { page } = await atHome()
  const accountMenu = page.getByRole('button', { name: 'Account menu' })
  await accountMenu.click()
  const menu = page.getByRole('menu')
  // The empty place above the menu drags the window, but not while the menu is open.
  const { x, y } = (await menu.boundingBox())!
  await page.mouse.click(x + 40, y - 20)
  await menu.waitFor({ state: 'detached' })
  await accountMenu.click()
  await page.getByRole('menuitem', { name: 'Log out' }).click()
  await vi.waitUntil(() => mac.processes.length === 2, PATIENCE_MS)
  await signIn()
  // Ombrel restarts to open the data of this account.
  await vi.waitUntil(() => mac.processes.length === 3, PATIENCE_MS)
  await atHome()
})

test('the popover closes when the user clicks elsewhere, and the dictation keys work in every application', async () => {
  await mac.application('happens', 'app', 'open-url', 'ombrel://tray/toggle?x=1000&y=0&w=22&h=24')
  const popover = await mac.window('popover')
  await seen(popover)
  const elsewhere = await mac.window('data:')
  await elsewhere.page.mouse.click(200, 200)
  await seen(popover, false)

  helperPrints('OmbrelInputMonitor', '{"event":"ctrl_tap"}')
  const dictation = await mac.window('dictation')
  await seen(dictation)
  expect(await mac.application('press', 'Escape')).toBe(true)
  await seen(dictation, false)
})

test('a meeting opens the live window, and Ctrl+C asks before it interrupts the writing of the summary', async () => {
  const main = await atHome()
  const live = await mac.window('live')
  // The live window is loaded in advance, and hidden. If its page thought that it was visible, it would close the window.
  expect([live.isSeen, await live.page.evaluate('document.visibilityState')]).toEqual([false, 'hidden'])
  expect(await mac.application('press', 'Control+M')).toBe(true)
  const consent = await mac.window('consent')
  await consent.page.getByRole('button', { name: 'told them' }).click()
  await main.page.getByText('Recording now').waitFor()
  await seen(live)
  await live.page.getByText('Gdansk').first().waitFor()

  await mac.application('handleWindow', main.id, 'minimise')
  await seen(main, false)
  // Starting Ombrel a second time shows the one that is already running.
  await once(start('ombrel://shared'), 'exit')
  await seen(main)

  await live.page.getByRole('button', { name: 'End', exact: true }).click()
  const close = live.page.getByRole('button', { name: 'Save & close' })
  await close.waitFor()
  process.kill(-command.pid!, 'SIGINT')
  await answer('Wait')
  // After "Wait", everything still works.
  await close.click()
  await vi.waitUntil(() => live.page.isClosed(), PATIENCE_MS)
  // On a Mac, Ombrel runs on without a window. The question then gets one, or it would stop the writing of the summary.
  await mac.application('handleWindow', main.id, 'close')
  await vi.waitUntil(() => main.page.isClosed(), PATIENCE_MS)
  const ended = once(command, 'exit')
  void mac.application('choose', 'Quit Ombrel')
  await answer('Quit anyway')
  await ended
})

async function answer(button: string): Promise<void> {
  const question = await vi.waitUntil(() => mac.questions[0], PATIENCE_MS)
  expect(question.message).toBe('Ombrel is still writing a meeting summary.')
  question.press(button)
}
