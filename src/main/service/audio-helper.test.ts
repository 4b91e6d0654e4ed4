// The stand-in for the local service asks for its helper on a real stream, and talks to it through real pipes.

import { execFile, execFileSync } from 'node:child_process'
import { readFileSync, rmSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startLocalService, type TestLocalService } from '../../../stand-ins/testing.ts'
import { createDesk } from '../../platform/desk/desk.ts'
import { useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { writeProgram } from '../../testing/mac.ts'
import { ASSIST_EXECUTABLE } from '../foundation/system/permissions.ts'
import {
  closeHelperStream,
  helperStreamOpened,
  openHelperStream,
  reopenHelperStream,
  waitForHelperStream,
} from './audio-helper.ts'
import { localServiceFetch } from './local-service.ts'

useFreshHome()

let localService: TestLocalService
const connected = vi.fn()
helperStreamOpened.on(connected)

beforeEach(async () => {
  useDesktop(createDesk({ resourcesFolder: homedir() }))
  installHelper('exec cat')
  localService = await startLocalService({ conversation: 'none' })
})
afterEach(async () => {
  closeHelperStream()
  await localService.stop()
  connected.mockReset()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

const inHome = (name: string) => join(homedir(), name)
const installHelper = (script: string) => writeProgram(inHome(`bin/${ASSIST_EXECUTABLE}`), script)

/** Returns what the local service was told about its request for a helper. */
async function replies(id: number): Promise<Record<string, unknown>[]> {
  const asked = await localService.asked(`/v1/assist/launcher/${id}`)
  return asked.map(({ body }) => JSON.parse(body))
}

/**
 * Makes three pipes and lets the local service ask for a helper on them. The stream ends after that, as when the local
 * service restarts.
 */
async function ask(id: unknown, more: object = {}): Promise<string[]> {
  const pipes = ['stdin', 'stdout', 'stderr'].map((name) => inHome(`${id}-${name}`))
  execFileSync('mkfifo', pipes)
  const [stdin, stdout, stderr] = pipes
  const request = { op: 'spawn', id, args: ['--capture', 'a b'], stdin, stdout, stderr, ...more }
  await localService.next({
    path: '/v1/assist/launcher',
    method: 'GET',
    text: `data: ${JSON.stringify(request)}\n\n`,
  })
  await localService.next({ path: `/v1/assist/launcher/${id}`, json: {}, times: 0 })
  openHelperStream()
  reopenHelperStream()
  return pipes
}

test('a meeting has its audio helper from its start to its end', async () => {
  openHelperStream()
  expect(await waitForHelperStream(20_000)).toBe(true)
  await localService.startMeeting({ title: 'Pilot' })
  await vi.waitFor(() => expect(serviceLog()).toMatch(/audio helper 1 carries the sound of .+pilot/))
  const spawned = { event: 'spawned', pid: expect.any(Number) }
  await vi.waitFor(async () => expect(await replies(1)).toEqual([spawned]))
  await localService.endMeeting('stopped_1s')
  await vi.waitFor(async () =>
    expect((await replies(1))[1]).toEqual({ event: 'exit', code: 0, signal: null }),
  )
})

test('a meeting whose helper is killed goes on with the microphone alone', async () => {
  openHelperStream()
  await waitForHelperStream(20_000)
  await localService.startMeeting({ title: 'Pilot' })
  await vi.waitFor(async () => expect(await replies(1)).toHaveLength(1))
  process.kill(Number((await replies(1))[0]!.pid), 'SIGKILL')
  await vi.waitFor(async () => {
    const answer = await localServiceFetch('/v1/note-taker/audio/active')
    expect(await answer.json()).toMatchObject({ sessions: [{ system_audio_ok: false }] })
  })
})

const serviceLog = () => readFileSync(inHome('.ombrel/logs/daemon.log'), 'utf8')

/**
 * Plays the local service: opens its ends of the pipes, the last one first, sends a word and prints what comes back.
 */
const PLAY_SERVICE = 'exec 3<"$3" 4<"$2" 5>"$1"; printf sound >&5; exec 5>&-; cat <&3; cat <&4'

test('a helper gets its arguments unchanged, in whatever order the local service opens the pipes', async () => {
  installHelper('echo "$# $2"; echo trouble >&2; cat; exit 3')
  const pipes = await ask(1)
  const { stdout } = await promisify(execFile)('/bin/sh', ['-c', PLAY_SERVICE, 'sh', ...pipes])
  expect(stdout).toBe('trouble\n2 a b\nsound')
  await vi.waitFor(async () =>
    expect(await replies(1)).toEqual([
      { event: 'spawned', pid: expect.any(Number) },
      { event: 'exit', code: 3, signal: null },
    ]),
  )
})

test('pipes that the local service never opens block neither the next helper nor the reading of files', async () => {
  await ask(1)
  await ask(2)
  await vi.waitFor(async () => expect(await replies(2)).toHaveLength(1))
  const timedOut = [{ event: 'error', message: 'fifo open timed out' }]
  expect([await replies(1), await replies(2)]).toEqual([timedOut, timedOut])
  await readFile(inHome(`bin/${ASSIST_EXECUTABLE}`))
  expect(execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' })).not.toContain(inHome('1-stdin'))
})

test.each([
  ['is killed when the local service has forgotten it', 404, { code: null, signal: 'SIGKILL' }],
  ['goes on when the local service only fails to answer', 500, { code: 0, signal: null }],
])('a helper %s', async (_, status, end) => {
  installHelper('exec sleep 1')
  await localService.next({ path: '/v1/assist/launcher/1', method: 'POST', status })
  const pipes = await ask(1)
  await promisify(execFile)('/bin/sh', ['-c', PLAY_SERVICE, 'sh', ...pipes])
  await vi.waitFor(async () => expect((await replies(1))[1]).toEqual({ event: 'exit', ...end }))
})

test('the local service is told when a helper cannot be started, and invalid requests are ignored', async () => {
  rmSync(inHome('bin'), { recursive: true })
  vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin')
  await ask('one')
  await ask(2, { op: 'sing' })
  await ask(3)
  await vi.waitFor(async () =>
    expect(await replies(3)).toEqual([{ event: 'error', message: 'helper not installed' }]),
  )
  installHelper('exec cat')
  await ask(4, { stdin: inHome('nowhere') })
  await vi.waitFor(async () =>
    expect(await replies(4)).toEqual([{ event: 'error', message: expect.stringContaining('ENOENT') }]),
  )
  expect([await replies(2), await localService.asked('/v1/assist/launcher/one')]).toEqual([[], []])
  expect(connected).toHaveBeenCalledTimes(4)
})

test('a local service that does not answer is asked less and less often, until a recording needs it', async () => {
  await localService.stop()
  const waitBriefly = promisify(setTimeout)
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  const timer = vi.spyOn(globalThis, 'setTimeout')
  openHelperStream()
  // Each request may take ten seconds, and a pause follows it.
  const pauses = () => timer.mock.calls.map(([, ms]) => ms! / 1000).filter((seconds) => seconds !== 10)
  for (let count = 1; count <= 7; count++) {
    while (pauses().length < count) await waitBriefly(5)
    vi.advanceTimersToNextTimer()
  }
  expect(pauses().slice(0, 7)).toEqual([1, 2, 4, 8, 16, 30, 30])
  localService = await startLocalService()
  expect(await waitForHelperStream()).toBe(true)
})

test('a request for the stream that is never answered is given up after ten seconds', async () => {
  await localService.next({ path: '/v1/assist/launcher', method: 'GET', does: 'hang' })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  openHelperStream()
  await vi.waitFor(async () => expect(await localService.asked('/v1/assist/launcher')).toHaveLength(1))
  expect(connected).not.toHaveBeenCalled()
  vi.advanceTimersByTime(10_000)
  vi.useRealTimers()
  await vi.waitFor(() => {
    reopenHelperStream()
    expect(connected).toHaveBeenCalled()
  })
})
