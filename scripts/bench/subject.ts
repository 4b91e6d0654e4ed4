// The application that is measured, with somebody signed in and its desk in a plain browser.

import type { ChildProcess } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { end, startCore } from '../../e2e/ombrel.ts'
import {
  localServiceEnvironment,
  startLocalService,
  type TestGateway,
  type TestLocalService,
  testGateway,
  testModelHub,
} from '../../stand-ins/testing.ts'
import { openPlainBrowser, type PlainBrowser, type Tab } from './plain-browser.ts'

export interface Subject {
  home: string
  browser: PlainBrowser
  /** The desk. */
  tab: Tab
  localService: TestLocalService
  gateway: TestGateway
  /** The process of the core. */
  pid(): number
  start(): Promise<void>
  quit(): Promise<void>
  /** Runs the body of a function in a window's page; \`ombrel\` and \`document\` are its own. */
  run<Value = void>(body: string, route?: string): Promise<Value>
  close(): Promise<void>
}

interface SubjectOptions {
  fill?(home: string): void
  environment?: Record<string, string>
}

export async function startSubject({ fill, environment }: SubjectOptions = {}): Promise<Subject> {
  const home = mkdtempSync(join(tmpdir(), 'ombrel-bench-'))
  fill?.(home)
  // The functions that speak to the local service look for it in this process's home folder.
  process.env.HOME = home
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
      const started = await startCore({
        ...gateway.environment,
        ...hub.environment,
        ...localServiceEnvironment({ gatewayUrl: gateway.url }),
        OMBREL_RESOURCES: join(import.meta.dirname, '..', '..', 'stand-ins', 'resources'),
        OMBREL_FINALIZE_NO_CLI: '1',
        HOME: home,
        ...environment,
      })
      core = started.core
      await tab.go(started.link)
    },
    async quit() {
      await end(core, 'SIGINT')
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
      rmSync(home, { recursive: true, force: true })
    },
  }
  await subject.start()
  await tab.until(windowShows('nav'))
  return subject
}

/** An expression that is true once a window's page has what a selector finds. */
export function windowShows(selector: string, route = ''): string {
  const frame = `document.querySelector('iframe[data-route="${route}"]')`
  return `Boolean(${frame}.contentDocument.querySelector(${JSON.stringify(selector)}))`
}
