/*
 * Follows error reports from the request to the state file and to the gateway's answers, which are
 * set up locally. Date and timeouts are faked while files and requests take real time, so the
 * helpers alternate between running timers and pausing briefly. The reporting jobs share one
 * chain, which has to run empty before the real clock returns. Progress is read from the requests
 * received and from the queue on disk.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { release } from 'node:os'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { setRunningWork } from '../foundation/running-work.ts'
import { changeSettings } from '../foundation/settings.ts'
import { dropQueuedReports, flushQueuedReports, reportError } from './error-reports.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop()

const REPORT = 'POST /v1/errors/report'
const DAY_MS = 24 * 60 * 60_000

beforeEach(() => {
  vi.useFakeTimers({
    toFake: ['Date', 'setTimeout', 'clearTimeout'],
    now: Date.parse('2026-10-09T12:00:00Z'),
  })
  answer(REPORT, { status: 204 })
})
afterEach(async () => {
  // A job may still be waiting in a faked delay. Once the real timers are back, it would never go
  // on and would block the chain for the next test.
  await allWorkDone()
  vi.useRealTimers()
})

const sent = () => requests.filter(({ route }) => route === REPORT).map(({ body }) => JSON.parse(body))
const statePath = () => dataPath('bot', 'error-reports.json')
const queued = () => JSON.parse(readFileSync(statePath(), 'utf8')).queue

/**
 * Taken before `beforeEach` fakes `setTimeout`, so that a pause really lets files and requests
 * make progress.
 */
const realTimeout = setTimeout

/**
 * Waits until `isSo` returns true. Timers run one by one: if the clock ran far ahead, network requests would time out.
 */
async function until(isSo: () => boolean): Promise<void> {
  while (!isSo()) {
    await vi.runOnlyPendingTimersAsync()
    await new Promise((resume) => realTimeout(resume, 2))
  }
}

async function allWorkDone(): Promise<void> {
  // Dropping the queue joins the end of the chain, so earlier jobs are over when it is done.
  // Awaiting it directly would hang, since nothing would run the faked delays.
  let isDone = false
  void dropQueuedReports().then(() => {
    isDone = true
  })
  await until(() => isDone)
}

async function untilQueued(count: number): Promise<void> {
  await until(() => existsSync(statePath()) && queued().length === count)
}

test('a report says what has failed, and nothing about the user', async () => {
  mkdirSync(dataPath('logs'))
  // Only the end of a long log is read.
  const line = '2026-10-09T11:59:00.000Z [error] [recording] "Offer for Lee" failed\n'
  // The 600,000 filler characters exceed the 524,288 bytes that are read, so the first copy of the
  // line is out of reach and two remain.
  writeFileSync(dataPath('logs', 'main.log'), `${line}${'x'.repeat(600_000)}\n${line}${line}`)
  reportError('recording', 'start failed: 7', 'could not write /Users/kim/a "for the Lee family"')
  await until(() => sent().length === 1)
  expect(sent()[0]).toEqual({
    kind: 'recording',
    code: 'start_failed:_7',
    message: 'could not write ~/… "…"',
    app_version: '1.2.3',
    os: release(),
    arch: process.arch,
    ui_lang: 'auto',
    main_log: Array(2).fill('2026-10-09T11:59:00.000Z [error] [recording] "…" failed').join('\n'),
    daemon_log: '',
  })
})

test('a failure is reported once a day, and five of them at most', async () => {
  // The second 'a' matches a key of that day, and 'f' finds five keys there already.
  for (const code of ['a', 'a', 'b', 'c', 'd', 'e', 'f']) reportError('start', code)
  await allWorkDone()
  expect(sent().map(({ code }) => code)).toEqual(['a', 'b', 'c', 'd', 'e'])

  vi.setSystemTime(Date.now() + DAY_MS)
  reportError('start', 'a')
  await until(() => sent().length === 6)
})

test('a report that could not be delivered is sent again for three days', async () => {
  // A 401 or 503 keeps a report in the queue and a 400 doesn't, so 'a' stays and 'b' goes.
  answer(REPORT, { status: 401 }, { status: 401 }, { status: 503 }, { status: 400 }, { status: 503 })
  reportError('start', 'a')
  await untilQueued(1)
  // Both reports are waiting: the first is refused again, the second is refused for good.
  reportError('start', 'b')
  await until(() => sent().length === 4)
  await untilQueued(1)
  expect(queued()[0].code).toBe('a')

  answer(REPORT, { status: 204 })
  flushQueuedReports()
  await untilQueued(0)
  // By this the gateway can tell that it has counted a report whose answer was lost: the log lines in it have their times.
  expect(sent().at(-1)).toEqual(sent()[0])

  answer(REPORT, { status: 503 })
  reportError('start', 'c')
  await untilQueued(1)
  // By then 'c' is three days old and is dropped when the state is read, before 'd' joins the
  // queue.
  vi.setSystemTime(Date.now() + 3 * DAY_MS)
  reportError('start', 'd')
  await until(() => sent().at(-1).code === 'd')
  await until(() => queued()[0]?.code === 'd')
  expect(queued()).toHaveLength(1)
})

test('no report leaves while nobody is signed in, nor while the account changes', async () => {
  answer('GET /v1/auth/jwt', { status: 401 })
  reportError('start', 'a')
  await untilQueued(1)
  setRunningWork({ isAccountChanging: true, isAccountUnclear: true })
  // A token can now be had, so only the account flags hold the reports back.
  answer('GET /v1/auth/jwt', { body: { jwt: 'of the last account' } })
  reportError('start', 'b')
  await untilQueued(2)
  expect(sent()).toEqual([])

  setRunningWork({ isAccountChanging: false, isAccountUnclear: false })
  flushQueuedReports()
  await untilQueued(0)
  expect(sent().map(({ code }) => code)).toEqual(['a', 'b'])
})

test('turning reports off deletes those that are waiting', async () => {
  answer(REPORT, { status: 503 })
  reportError('start', 'a')
  await untilQueued(1)
  // Accepted while reports are still on, but its turn to be sent comes after they are turned off.
  // `deliver` then stops before the first report and writes an empty queue.
  reportError('start', 'b')
  changeSettings({ errorReports: false })
  const dropped = dropQueuedReports()
  await untilQueued(0)
  await dropped
  reportError('start', 'c')
  flushQueuedReports()
  // As long as the start delay of `flushQueuedReports`, so a timer set by it would have fired.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(sent().map(({ code }) => code)).toEqual(['a'])
})

test('turning reports off while some are being sent stops the others', async () => {
  answer(REPORT, { status: 503 })
  reportError('start', 'a')
  await untilQueued(1)
  // The setting changes while 'a' is being sent for the second time. `deliver` checks it again
  // before 'b' and stops.
  answer(REPORT, () => {
    changeSettings({ errorReports: false })
    return { status: 204 }
  })
  reportError('start', 'b')
  await allWorkDone()
  expect(sent().map(({ code }) => code)).toEqual(['a', 'a'])
})
