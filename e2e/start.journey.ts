// Starting Ombrel in a terminal with `npm start`.

import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { findBrowser } from '../scripts/browser.ts'
import { getActiveSession } from '../src/main/service/active-session.ts'
import { writeProgram } from '../src/testing/mac.ts'
import { makeOwnFolder, removeOwnFolder } from '../src/testing/own-folder.ts'
import { MAYA, runningLocalService, tokenOf } from '../stand-ins/testing.ts'
import { readToken } from '../stand-ins/tokens.ts'
import { endWithTests } from './ombrel.ts'

/**
 * Runs the start script as a process of its own, with a new folder as its home, and judges it by
 * its output and by what it leaves running. startInTerminal() sets `start` and `output`, which the
 * tests and end() then use. A test may start twice in the same home, but has to call end() in
 * between, since the second start replaces both variables and end() would no longer reach the
 * first process. A local service that is recording outlives end(), so that test stops it itself.
 */
let home: string
let start: ChildProcess
let output: string

beforeEach(() => {
  home = makeOwnFolder('start')
})
afterEach(async () => {
  // The process has to be gone before its home is removed, or it could still be writing there.
  await end()
  removeOwnFolder(home)
})

async function startInTerminal(environment: Record<string, string> = {}): Promise<void> {
  start = spawn(process.execPath, ['scripts/start.ts', '--browser'], {
    cwd: join(import.meta.dirname, '..'),
    // With CI set, no browser window opens, and the usual ports stay free for others.
    env: { ...process.env, ...environment, HOME: home, CI: '1' },
    detached: true,
  })
  endWithTests(start)
  // Each start begins with empty output, so a test doesn't take a line of the previous start for a
  // new one.
  output = ''
  for (const stream of [start.stdout!, start.stderr!]) stream.on('data', (chunk) => (output += chunk))
  // The file tells that the local service can be reached. On a second start in the same home it
  // may be there already, so the recording test also waits for the printed address.
  await vi.waitFor(() => expect(existsSync(join(home, '.ombrel', 'daemon.endpoint.json'))).toBe(true), 30_000)
}

async function end(): Promise<void> {
  // Tests call end() themselves and afterEach calls it again. A process that has exited won't emit
  // "close" a second time, so waiting for it would hang.
  if (start.exitCode !== null) return
  start.kill('SIGINT')
  // "close" comes after the output streams have ended, unlike "exit", so `output` is complete from
  // here on.
  await once(start, 'close')
}

// Each row gives an environment and the matters that are still announced as not real. With no
// variables there are five; an address for the model removes one, and addresses for the gateway
// and the model hub leave two.
test.each([
  [{}, ['Recordings', 'The meetings', 'Emails', 'The built-in model', 'The search by meaning']],
  [
    { OMBREL_MODEL_URL: 'http://127.0.0.1:9/v1' },
    ['Recordings', 'The meetings', 'Emails', 'The search by meaning'],
  ],
  [
    { OMBREL_AI_GATEWAY_URL: 'http://127.0.0.1:9', OMBREL_MODEL_HUB_URL: 'http://127.0.0.1:9' },
    ['Recordings', 'The meetings'],
  ],
])('with %j, the command prints that %j are not real, and its address', async (environment, matters) => {
  await startInTerminal(environment)
  await end()
  const address = String.raw`Ombrel is running at http://127\.0\.0\.1:\d+/\?key=[\w-]+\n`
  // The pattern covers the output from start to end, so an additional line, a missing one or
  // another order fails.
  expect(output).toMatch(new RegExp(`^${matters.map((matter) => `${matter} .*\n`).join('')}${address}$`))
})

test('a recording continues while Ombrel is closed, and Ombrel finds it after the next start', async () => {
  await startInTerminal()
  // The helpers below run in the process of the test, so it needs the same home to find the local
  // service started there.
  vi.stubEnv('HOME', home)
  const service = runningLocalService()
  try {
    const { session_id } = await service.startMeeting({ title: 'Depot' })
    await end()
    // The local service checks once a second whether it is still needed. It must not stop during a recording.
    await wait(2500)
    await startInTerminal()
    await vi.waitFor(() => expect(output).toContain('Ombrel is running'), 30_000)
    // The same process id shows that the service kept running and was not replaced by a new one.
    expect(runningLocalService().pid).toBe(service.pid)
    expect(await getActiveSession()).toMatchObject({ id: session_id })

    // The gateway has another address now, and the session is renewed there.
    const headers = { Authorization: `Bearer ${service.token}` }
    const session = JSON.stringify({ token: tokenOf(MAYA, -1), refresh_token: tokenOf() })
    await fetch(`${service.url}/v1/auth/session`, { method: 'POST', headers, body: session })
    const answer = await fetch(`${service.url}/v1/auth/jwt`, { headers })
    const { jwt } = (await answer.json()) as { jwt: string }
    expect(readToken(jwt)!.expiresAt).toBeGreaterThan(Date.now())
  } finally {
    await service.stop()
    vi.unstubAllEnvs()
  }
})

test('if OMBREL_RESOURCES names a folder of helper programs, these are used instead of the stand-ins', async () => {
  const resources = join(home, 'resources')
  // The program just prints "denied". Finding that word in the permissions below shows that this
  // program was asked.
  writeProgram(join(resources, 'OmbrelInputMonitor'), 'echo denied')
  await startInTerminal({ OMBREL_RESOURCES: resources })
  const browser = await chromium.launch({ executablePath: findBrowser()! })
  onTestFinished(() => browser.close())
  const page = await browser.newPage()
  // The address is the last word of the output, and it already contains the key.
  await page.goto(output.trim().split(' ').at(-1)!)
  const main = page.frameLocator('iframe[data-route=""]').locator('body')
  expect(await main.evaluate('ombrel.permissions.status()')).toMatchObject({ inputMonitoring: 'denied' })
})
