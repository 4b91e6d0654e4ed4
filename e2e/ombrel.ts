// Starts the whole application for a journey, with an empty home folder, the stand-ins, and a browser that shows its windows.

import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium, type FrameLocator, type Page } from 'playwright-core'
import { findBrowser } from '../scripts/browser.ts'
import { DESK_COMMAND } from '../scripts/desk-command.ts'
import { tieToOmbrel } from '../src/main/foundation/system/lifeline.ts'
import { makeOwnFolder, removeOwnFolder } from '../src/testing/own-folder.ts'
import {
  agentsEnvironment,
  type LocalServiceOptions,
  localServiceEnvironment,
  runningLocalService,
  STAND_IN_RESOURCES,
  type TestGateway,
  type TestLocalService,
  testGateway,
  testModelHub,
} from '../stand-ins/testing.ts'

const root = join(import.meta.dirname, '..')

export interface Ombrel {
  /** The browser page that shows all windows of Ombrel. */
  page: Page
  home: string
  gateway: TestGateway
  /** Returns the content of a window by its route. Without a route, that is the main window. */
  window(route?: string): FrameLocator
  /** Opens a view of the main window, by its name in the sidebar. */
  goTo(view: string): Promise<void>
  /** Does something that opens another page in the browser, and returns that page. */
  openPage(act: () => Promise<void>): Promise<Page>
  /** Returns the local service that is running now. */
  localService(): TestLocalService
  start(): Promise<void>
  /** Quits the application as Ctrl+C in a terminal does, and waits until it has ended. */
  quit(): Promise<void>
  /** Kills the application, so that it can't store anything more. */
  crash(): Promise<void>
  /** Sets the application's clock back by five minutes. Needs the option `hasLateClock`. */
  setClockBack(): void
  /** Corrects it, so that five minutes pass at once for the application. */
  skipFiveMinutes(): void
  /** Counts what the application holds open and has left on the disk, by kind. Needs the option `countsOpen`. */
  countOpen(): Promise<Record<string, number>>
  /** Returns what the main window shows, and the end of the log. */
  describe(): Promise<string>
  close(): Promise<void>
}

let last: Ombrel | undefined
export const lastOmbrel = () => last

export interface Options extends LocalServiceOptions {
  hasLateClock?: boolean
  countsOpen?: boolean
}

/** When a page wants a picture of the screen, the browser asks which tab to show. This answers with the tab of Ombrel. */
export const SHOW_OWN_TAB = ['--auto-select-tab-capture-source-by-title=Ombrel']

export async function startOmbrel({
  hasLateClock = false,
  countsOpen = false,
  ...options
}: Options = {}): Promise<Ombrel> {
  const preloaded = [...(hasLateClock ? ['late-clock.ts'] : []), ...(countsOpen ? ['count-open.ts'] : [])]
  const home = makeOwnFolder('journey')
  // The tests also talk to the local service themselves, and look for it in the home folder of this process.
  process.env.HOME = home
  const gateway = await testGateway()
  const hub = await testModelHub()
  const browser = await chromium.launch({ executablePath: findBrowser()!, args: SHOW_OWN_TAB })
  const context = await browser.newContext({ viewport: { width: 1440, height: 900 } })
  await context.addInitScript({ path: join(import.meta.dirname, 'as-in-safari.js') })
  let core: ChildProcess
  /** The message that the browser page shows while the application is not running. */
  const loss = () => ombrel.page.locator('.loss')

  const ombrel: Ombrel = {
    page: await context.newPage(),
    home,
    gateway,
    window: (route = '') => ombrel.page.frameLocator(`iframe[data-route="${route}"]`),
    goTo: (view) => ombrel.window().getByRole('button', { name: view, exact: true }).click(),
    async openPage(act) {
      const { page } = ombrel
      const opening = page.context().waitForEvent('page')
      const open = async () => {
        await act()
        // On a busy machine, the core can answer so late after a click that the browser allows no new tab. Then the user is
        // offered the link.
        const offer = page.getByRole('link')
        const isOffered = offer.waitFor().then(
          () => true,
          () => false,
        )
        if ((await Promise.race([opening, isOffered])) === true) await offer.click()
      }
      const [opened] = await Promise.all([opening, open()])
      return opened
    },
    localService: runningLocalService,
    async start() {
      const environment = {
        ...gateway.environment,
        ...hub.environment,
        ...localServiceEnvironment({ pace: 20, gatewayUrl: gateway.url, ...options }),
        OMBREL_RESOURCES: STAND_IN_RESOURCES,
        ...agentsEnvironment,
        PATH: `${join(root, 'e2e', 'programs')}:${process.env.PATH}`,
        HOME: home,
      }
      const running = await startCore(environment, preloaded)
      core = running.core
      await ombrel.page.goto(running.link)
    },
    async quit() {
      await end(core, 'SIGINT')
      await loss().waitFor()
    },
    async crash() {
      await end(core, 'SIGKILL')
      await loss().waitFor()
    },
    setClockBack: () => void core.kill('SIGUSR2'),
    skipFiveMinutes: () => void core.kill('SIGUSR2'),
    async countOpen() {
      const counts = join(home, 'open.json')
      rmSync(counts, { force: true })
      core.kill('SIGUSR2')
      for (;;) {
        await wait(100)
        const told = existsSync(counts) && readFileSync(counts, 'utf8')
        if (told) return JSON.parse(told)
      }
    },
    async describe() {
      const shown = ombrel.window().locator('body').innerText({ timeout: 5000 })
      const log = readFileSync(join(home, '.ombrel', 'logs', 'main.log'), 'utf8')
      return `${await shown.catch(String)}\n\n${log.split('\n').slice(-60).join('\n')}`
    },
    async close() {
      await end(core, 'SIGKILL')
      await browser.close()
      await gateway.close()
      await hub.close()
      // The local service ends by itself when its folder is gone.
      removeOwnFolder(home)
    },
  }
  last = ombrel
  await ombrel.start()
  return ombrel
}

export async function startCore(
  environment: Record<string, string>,
  preloaded: string[] = [],
): Promise<{ core: ChildProcess; link: string }> {
  const imports = preloaded.flatMap((name) => ['--import', join(import.meta.dirname, name)])
  const core = spawn(process.execPath, [...imports, ...DESK_COMMAND], {
    cwd: root,
    env: { ...process.env, ...environment },
    detached: true,
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  // Printed by this process, it is shown only when a test fails.
  core.stderr!.setEncoding('utf8').on('data', console.error)
  endWithTests(core)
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

/** Ends a program if the tests are killed. It needs a process group of its own. */
export function endWithTests(program: ChildProcess): void {
  const { release } = tieToOmbrel(program.pid!)
  program.once('exit', release)
}

export async function end(core: ChildProcess, signal: NodeJS.Signals): Promise<void> {
  if (core.exitCode !== null || core.signalCode) return
  const ended = new Promise((resolve) => core.once('exit', resolve))
  core.kill(signal)
  await ended
}
