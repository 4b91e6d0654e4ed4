import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { launchdRefuses, systemCalls, useLaunchd } from '../../../testing/launchd.ts'
import { answer, programsUrl, useLocalPrograms } from '../../../testing/local-programs.ts'
import { writeProgram } from '../../../testing/mac.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { setRunningWork } from '../../foundation/running-work.ts'
import { applyDeferredAgentChange, ensureServiceAgent } from './service-agent.ts'
import { getServiceStatus, restartLocalService, restoreSupervisedService } from './supervision.ts'

// Waits are skipped one by one. With a fake clock, requests to the local service would time out.
const waits = vi.hoisted(() => ({ areSkipped: false }))
vi.mock('../../foundation/delay.ts', async (original) => {
  const { delay } = await original<typeof import('../../foundation/delay.ts')>()
  // Other work must still run meanwhile, or a loop that waits for it would never end.
  return { delay: (ms: number) => (waits.areSkipped ? new Promise(setImmediate) : delay(ms)) }
})

useFreshHome()
useLocalPrograms()
useLaunchd()

const agentFile = () => join(homedir(), 'Library/LaunchAgents/app.ombrel.ombrel.daemon.plist')
const bootstrap = 'launchctl bootstrap gui/501 ~/Library/LaunchAgents/app.ombrel.ombrel.daemon.plist'
const bootout = 'launchctl bootout gui/501/app.ombrel.ombrel.daemon'
const print = 'launchctl print gui/501/app.ombrel.ombrel.daemon'
const started: ChildProcess[] = []

beforeEach(() => {
  answer('GET /health', {})
  writeService('ombrel-daemon')
})

afterEach(() => {
  waits.areSkipped = false
  vi.unstubAllEnvs()
  setRunningWork({ isRecording: false })
  for (const child of started.splice(0)) child.kill('SIGKILL')
})

/** Writes an executable that records its start, and runs until it is ended or the test's home is gone. */
function writeService(name: string): string {
  const file = dataPath('bin', name)
  writeProgram(file, 'echo "$1" > "$HOME/started"\nwhile [ -e "$0" ]; do sleep 0.1; done')
  return file
}

/** Runs a program and names it in the endpoint file. */
function serveWith(program: string): ChildProcess {
  const child = spawn(program, ['--daemon'], { stdio: 'ignore' })
  started.push(child)
  const endpoint = { pid: child.pid, started_at: new Date().toISOString() }
  const http = { url: `${programsUrl}/mcp`, token: 't' }
  writeFileSync(dataPath('daemon.endpoint.json'), JSON.stringify({ ...endpoint, http }))
  return child
}

test("launchd's agent is written once, and a change of it waits for the recording to end", () => {
  ensureServiceAgent(false)
  expect(systemCalls()).toEqual([bootout, bootout.replace('gui', 'user'), bootstrap])
  const written = readFileSync(agentFile(), 'utf8')
  ensureServiceAgent(false)
  expect(systemCalls()).toEqual([bootstrap])

  setRunningWork({ isRecording: true })
  writeFileSync(agentFile(), 'of an older build')
  ensureServiceAgent(false)
  applyDeferredAgentChange()
  expect(systemCalls()).toEqual([])
  setRunningWork({ isRecording: false })
  applyDeferredAgentChange()
  applyDeferredAgentChange()
  expect(systemCalls()).toEqual([
    'launchctl unload ~/Library/LaunchAgents/app.ombrel.ombrel.daemon.plist',
    bootout,
    bootout.replace('gui', 'user'),
    bootstrap,
  ])
  expect(readFileSync(agentFile(), 'utf8')).toBe(written)
})

test('a local service that launchd runs is restarted by launchd', async () => {
  ensureServiceAgent(false)
  systemCalls()
  await restartLocalService()
  expect(systemCalls()).toEqual([bootout, print, bootstrap])
})

test('a local service that launchd has refused is restarted directly', async () => {
  launchdRefuses()
  ensureServiceAgent(false)
  systemCalls()
  await restartLocalService()
  expect(systemCalls()).toEqual(['pkill -x ombrel-daemon'])
  await vi.waitUntil(() => existsSync(join(homedir(), 'started')))
  expect(readFileSync(join(homedir(), 'started'), 'utf8')).toBe('--daemon\n')
})

test('a restart that requires an answer fails when the local service stays silent', async () => {
  answer('GET /health', { status: 503 })
  rmSync(dataPath('bin', 'ombrel-daemon'))
  waits.areSkipped = true
  await expect(restartLocalService({ requireReachable: true })).rejects.toThrow(
    'still not answering after 10 s (health 503) — see ~/.ombrel/logs',
  )
})

test('a local service that does not answer counts as starting until its start has succeeded or failed', async () => {
  answer('GET /health', { status: 503 })
  waits.areSkipped = true
  const restart = restartLocalService()
  expect(await getServiceStatus()).toMatchObject({ reachable: false, isStarting: true })
  await restart
  expect(await getServiceStatus()).not.toHaveProperty('isStarting')
})

test('a process that serves instead of the one that launchd runs is ended', async () => {
  ensureServiceAgent(false)
  const orphan = serveWith(dataPath('bin', 'ombrel-daemon'))
  systemCalls()
  await restoreSupervisedService()
  expect(orphan.signalCode).toBe('SIGTERM')
  expect(systemCalls()).toEqual([print, print, bootout, print, bootstrap])

  // The process id in the endpoint file now belongs to another program.
  const other = serveWith(writeService('something-else'))
  await restoreSupervisedService()
  expect(other.signalCode).toBeNull()
  expect(systemCalls()).toEqual([print])
})

test('with an executable that somebody has chosen, only the process that serves this data folder is ended', async () => {
  const chosen = writeService('my-daemon')
  vi.stubEnv('OMBREL_DAEMON_BIN', chosen)
  const namesake = serveWith(chosen)
  const serving = serveWith(chosen)
  await restartLocalService()
  expect(systemCalls()).toEqual([])
  expect([namesake.signalCode, serving.signalCode]).toEqual([null, 'SIGTERM'])
})
