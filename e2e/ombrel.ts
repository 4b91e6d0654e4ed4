// Runs the whole application for a journey: a fresh home folder, the stand-ins, and a browser in front of the desk.

import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium, type FrameLocator, type Page } from 'playwright-core'
import { findBrowser } from '../scripts/browser.ts'
import {
  type DaemonOptions,
  daemonEnvironment,
  runningDaemon,
  type TestDaemon,
  type TestGateway,
  testGateway,
} from '../stand-ins/testing.ts'

const root = join(import.meta.dirname, '..')

export interface Ombrel {
  /** The desk in the browser. */
  page: Page
  home: string
  gateway: TestGateway
  /** The page of a window, by its route; the main window has none. */
  window(route?: string): FrameLocator
  /** The local service that serves now. */
  daemon(): TestDaemon
  /** Quits as a person would, with the terminal's Ctrl+C, and starts again on the same home folder. */
  restart(): Promise<void>
  /** Ends the application without any warning. */
  crash(): Promise<void>
  start(): Promise<void>
  close(): Promise<void>
}

export async function startOmbrel(options: DaemonOptions = {}): Promise<Ombrel> {
  const home = mkdtempSync(join(tmpdir(), 'ombrel-journey-'))
  // The functions that speak to the local service look for it in this process's home folder.
  process.env.HOME = home
  const gateway = await testGateway()
  const browser = await chromium.launch({ executablePath: findBrowser()! })
  const context = await browser.newContext({ viewport: { width: 1440, height: 900 } })
  let core: ChildProcess

  const ombrel: Ombrel = {
    page: await context.newPage(),
    home,
    gateway,
    window: (route = '') => ombrel.page.frameLocator(`iframe[data-route="${route}"]`),
    daemon: runningDaemon,
    async start() {
      const running = await startCore({
        ...gateway.environment,
        ...daemonEnvironment({ pace: 20, gatewayUrl: gateway.url, ...options }),
        HOME: home,
      })
      core = running.core
      await ombrel.page.goto(running.link)
    },
    async restart() {
      await end(core, 'SIGINT')
      await ombrel.start()
    },
    crash: () => end(core, 'SIGKILL'),
    async close() {
      await end(core, 'SIGKILL')
      await stopQuietly(browser)
      await gateway.close()
      await runningDaemon().stop()
      rmSync(home, { recursive: true, force: true })
    },
  }
  await ombrel.start()
  return ombrel
}

async function startCore(environment: Record<string, string>): Promise<{ core: ChildProcess; link: string }> {
  const core = spawn(process.execPath, ['dist/core/ombrel.js'], {
    cwd: root,
    env: { ...process.env, OMBREL_RESOURCES: join(root, 'stand-ins', 'resources'), ...environment },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const link = await new Promise<string>((resolve, reject) => {
    let output = ''
    core.stdout!.on('data', (chunk) => {
      output += chunk
      const found = /^Ombrel is running at (\S+)/m.exec(output)
      if (found) resolve(found[1]!)
    })
    core.on('exit', () => reject(new Error(`Ombrel ended before it was running.\n${output}`)))
  })
  return { core, link }
}

async function end(core: ChildProcess, signal: NodeJS.Signals): Promise<void> {
  if (core.exitCode !== null || core.signalCode) return
  const ended = new Promise((resolve) => core.once('exit', resolve))
  core.kill(signal)
  await ended
}

async function stopQuietly(browser: Browser): Promise<void> {
  await browser.close().catch(() => {})
}

/** Signs in through the browser page, as a new user does, and waits for Home. */
export async function signIn(ombrel: Ombrel, name = 'Maya Lindqvist', email = 'maya@northpine.example') {
  const main = ombrel.window()
  const [signInPage] = await Promise.all([
    ombrel.page.context().waitForEvent('page'),
    main.getByRole('button', { name: 'Sign in with browser' }).click(),
  ])
  await signInPage.getByLabel('Name').fill(name)
  await signInPage.getByLabel('E-mail').fill(email)
  await signInPage.getByRole('button', { name: /sign in|continue/i }).click()
  await main.getByRole('heading', { name: /^Good / }).waitFor()
  await signInPage.close()
}
