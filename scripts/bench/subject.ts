// Starts the application that is measured. A user is signed in, and the desk is open in a browser.

import type { ChildProcess } from 'node:child_process'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { end, startCore } from '../../e2e/ombrel.ts'
import { removeOwnFolder } from '../../src/testing/own-folder.ts'
import { useOwnHome } from '../../src/testing/run-setup/own-home.ts'
import {
  agentsEnvironment,
  localServiceEnvironment,
  STAND_IN_RESOURCES,
  startLocalService,
  type TestGateway,
  type TestLocalService,
  testGateway,
  testModelHub,
} from '../../stand-ins/testing.ts'
import { openPlainBrowser, type PlainBrowser, type Tab } from './plain-browser.ts'

/** This file exists once the keys that are pressed on the desk reach dictation. */
export const KEYS_HEARD = '.ombrel/stand-in/keys-heard'

export interface Subject {
  home: string
  browser: PlainBrowser
  /** The tab that shows the desk with all windows. */
  tab: Tab
  localService: TestLocalService
  gateway: TestGateway
  /** Returns the id of the core's process. */
  pid(): number
  /** Starts the application, and waits until its main window shows something. */
  start(): Promise<void>
  /** Starts the application without looking at its windows. */
  launch(): Promise<void>
  quit(): Promise<void>
  /**
   * Runs a script in the page of a window, and returns what the script returns. `ombrel` and `document` are those of that page.
   */
  run<Value = void>(body: string, route?: string): Promise<Value>
  close(): Promise<void>
}

interface SubjectOptions {
  /** Fills the home folder before the start. */
  fill?(home: string): void
  environment?: Record<string, string>
}

export async function startSubject({ fill, environment }: SubjectOptions = {}): Promise<Subject> {
  // Functions in this process also look for the local service in the home folder.
  const homeBefore = process.env.HOME
  const home = useOwnHome('bench')
  fill?.(home)
  const gateway = await testGateway()
  const hub = await testModelHub()
  const localService = await startLocalService({ gatewayUrl: gateway.url })
  await localService.signIn()
  const browser = await openPlainBrowser()
  const { tab } = browser
  let core: ChildProcess

  const subject: Subject = {
    home,
    browser,
    tab,
    localService,
    gateway,
    pid: () => core.pid!,
    async start() {
      await subject.launch()
      await tab.until(windowShows('nav'))
    },
    async launch() {
      const started = await startCore({
        ...gateway.environment,
        ...hub.environment,
        ...localServiceEnvironment({ gatewayUrl: gateway.url }),
        OMBREL_RESOURCES: STAND_IN_RESOURCES,
        ...agentsEnvironment,
        HOME: home,
        ...environment,
      })
      core = started.core
      await tab.go(started.link)
    },
    async quit() {
      await end(core, 'SIGINT')
      rmSync(join(home, KEYS_HEARD), { force: true })
      await tab.go('about:blank')
    },
    run: (body, route = '') =>
      tab.run(`(async ({ ombrel, document }) => { ${body} })(
        document.querySelector('iframe[data-route="${route}"]').contentWindow)`),
    async close() {
      await end(core, 'SIGKILL')
      await browser.close()
      await localService.stop()
      await gateway.close()
      await hub.close()
      removeOwnFolder(home)
      process.env.HOME = homeBefore
    },
  }
  await subject.start()
  return subject
}

/** Returns an expression that is true when the page of a window has an element for this selector. */
export function windowShows(selector: string, route = ''): string {
  const frame = `document.querySelector('iframe[data-route="${route}"]')`
  return `Boolean(${frame}.contentDocument.querySelector(${JSON.stringify(selector)}))`
}
