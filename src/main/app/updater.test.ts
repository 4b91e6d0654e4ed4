/*
 * Drives the updater through a simulated desk and a fake clock, so that hours of waiting pass at
 * once. startUpdater loads fresh modules and puts counters in the place of the check and install
 * calls, so an install request by itself ends nothing here. The tests then report update events
 * through desk.seat, move the clock, and read the result from getUpdateState, the two counters and
 * desk.seat.ending(). The desktop has to be set before initAutoUpdater, which reads it at once to
 * subscribe and to start its timers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Desk } from '../../platform/desk/desk.ts'
import type { UpdateState } from '../../shared/contract/update.ts'
import type { beginWork, setRunningWork } from '../foundation/running-work.ts'

const MINUTE = 60_000

let desk: Desk
let updater: typeof import('./updater.ts')
let setWork: typeof setRunningWork
let begin: typeof beginWork
let checks: number
let installs: number

/** The updater keeps its state for the whole run of the application, so each test starts a new one. */
async function startUpdater({ isPackaged = true } = {}): Promise<void> {
  vi.resetModules()
  // A timer of the previous updater would still raise the shared counter checks. The last test
  // depends on this, since beforeEach has already started a packaged updater there.
  vi.clearAllTimers()
  const { useDesktop } = await import('../../platform/desktop.ts')
  const { createDesk } = await import('../../platform/desk/desk.ts')
  ;({ setRunningWork: setWork, beginWork: begin } = await import('../foundation/running-work.ts'))
  // Imported after the reset, like running-work, so that setWork and begin change the very module
  // instance that the updater reads.
  updater = await import('./updater.ts')
  desk = createDesk({ version: '1.0.0', isPackaged })
  checks = 0
  installs = 0
  useDesktop({
    ...desk,
    updates: {
      ...desk.updates,
      check: async () => void checks++,
      quitAndInstall: () => void installs++,
    },
  })
  updater.initAutoUpdater()
}

function stage(version: string): void {
  desk.seat.reportUpdate('available', version)
  desk.seat.reportUpdate('downloaded', version)
  desk.seat.reportUpdate('staged')
}

beforeEach(async () => {
  vi.useFakeTimers()
  await startUpdater()
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

test('pages follow an update until it is ready, and a later report of the same version changes nothing', () => {
  const page = desk.seat.openPage(desk.windows.create({ route: '', width: 900, height: 600, show: true }))
  const pushed = () => page.received.map(([, state]) => (state as UpdateState).phase)
  stage('1.1.0')
  expect(pushed()).toEqual(['downloading', 'staging', 'ready'])

  // isReady stops the first report, the second one just clears a timer, and staged counts only
  // while downloading or staging. A failure is ignored too once an update is ready, so three
  // pushes remain.
  stage('1.1.0')
  desk.seat.reportUpdate('failed', new Error('offline'))
  expect(pushed()).toHaveLength(3)
  expect(updater.getUpdateState()).toEqual({
    phase: 'ready',
    current: '1.0.0',
    version: '1.1.0',
    notesUrl: '/download',
  })

  desk.seat.reportUpdate('available', '1.2.0')
  expect(updater.getUpdateState()).toMatchObject({ phase: 'downloading', version: '1.2.0' })
})

test('a download that hangs shows as a failure until the next check finds the update again', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  vi.advanceTimersByTime(10_000)
  expect(checks).toBe(1)
  desk.seat.reportUpdate('available', '1.1.0')
  vi.advanceTimersByTime(15 * MINUTE)
  expect(updater.getUpdateState()).toMatchObject({
    phase: 'error',
    error: "The update download is taking longer than expected — we'll try again on the next check.",
  })

  // The stall came at 15 min 10 s. The interval counts from the start, so six more hours contain
  // just its first tick, at 6 h.
  vi.advanceTimersByTime(6 * 60 * MINUTE)
  expect(checks).toBe(2)
  expect(warn).toHaveBeenCalledWith('[updater] previous download stalled — checking for the update afresh')
  stage('1.1.0')
  expect(updater.getUpdateState().phase).toBe('ready')
  expect(updater.getUpdateState().error).toBeUndefined()
})

test('a restart waits for the recording, and then for its summary and a dictation that run together', () => {
  expect(updater.relaunchForUpdate()).toEqual({ status: 'not-ready' })
  stage('1.1.0')
  setWork({ isRecording: true })
  expect(updater.relaunchForUpdate()).toEqual({ status: 'deferred' })
  setWork({ isRecording: false })
  // Both works begin while the array is built, before the loop body runs. The first click
  // therefore meets two of them, and the second one just the dictation.
  for (const end of [begin('summary', 'm'), begin('dictation')]) {
    expect(updater.relaunchForUpdate()).toEqual({ status: 'deferred' })
    end()
  }
  vi.advanceTimersByTime(MINUTE)
  expect(installs).toBe(0)

  expect(updater.relaunchForUpdate()).toEqual({ status: 'quitting' })
  // setImmediate delays the install call, so that relaunchForUpdate can answer first. The fake
  // clock runs it with the next millisecond.
  expect(installs).toBe(0)
  vi.advanceTimersByTime(1)
  expect(installs).toBe(1)
})

test('a restart that hangs is forced', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const main = desk.windows.create({ route: '', title: 'Ombrel', width: 900, height: 600, show: true })
  const popover = desk.windows.create({ route: 'popover', width: 360, height: 262 })
  main.on('close', (event) => event.prevent())
  stage('1.1.0')
  updater.relaunchForUpdate()
  // At 10,000 ms the windows are destroyed, even the one that refuses to close, and the install is
  // requested again. The extra millisecond lets that setImmediate run, which makes two installs.
  vi.advanceTimersByTime(10_001)
  expect(warn.mock.calls[0]![0]).toContain(`${main.id}:Ombrel`)
  expect(warn.mock.calls[0]![0]).toContain(`${popover.id}:? (hidden)`)
  expect(desk.windows.all()).toEqual([])
  expect(installs).toBe(2)
  expect(desk.seat.ending()).toBeNull()

  vi.advanceTimersByTime(10_000)
  expect(desk.seat.ending()).toMatchObject({ exitCode: 0 })
})

test('a meeting that begins after the click prevents the restart until the next click', () => {
  desk.windows.create({ route: '', width: 900, height: 600, show: true })
  stage('1.1.0')
  updater.relaunchForUpdate()
  setWork({ isRecording: true })
  vi.advanceTimersByTime(MINUTE)
  expect(desk.windows.all()).toHaveLength(1)

  // Standing down has reset isWatchingQuit. Otherwise this click would start no new watch.
  setWork({ isRecording: false })
  updater.relaunchForUpdate()
  vi.advanceTimersByTime(20_001)
  expect(desk.seat.ending()).toMatchObject({ exitCode: 0 })
})

test('a click while an update is being prepared restarts Ombrel once it is ready, but only into that update', () => {
  const unpack = () => {
    desk.seat.reportUpdate('available', '1.1.0')
    desk.seat.reportUpdate('downloaded', '1.1.0')
  }
  unpack()
  expect(updater.relaunchForUpdate()).toEqual({ status: 'staging' })
  expect(updater.relaunchForUpdate()).toEqual({ status: 'staging' })
  vi.advanceTimersByTime(1)
  expect(installs).toBe(1)

  // The failure disarms the click, so 1.1.0 later becomes ready without a watch that would end in
  // an exit.
  desk.seat.reportUpdate('failed', new Error('The archive is damaged.'))
  stage('1.1.0')
  vi.advanceTimersByTime(MINUTE)
  expect(desk.seat.ending()).toBeNull()

  desk.seat.reportUpdate('available', '1.2.0')
  desk.seat.reportUpdate('downloaded', '1.2.0')
  updater.relaunchForUpdate()
  desk.seat.reportUpdate('staged')
  // The watch for 1.2.0 stands down at 10 s because of this recording, and 1.3.0 doesn't inherit
  // the click.
  setWork({ isRecording: true })
  vi.advanceTimersByTime(MINUTE)
  setWork({ isRecording: false })
  stage('1.3.0')
  vi.advanceTimersByTime(MINUTE)
  expect(desk.seat.ending()).toBeNull()

  desk.seat.reportUpdate('available', '1.4.0')
  desk.seat.reportUpdate('downloaded', '1.4.0')
  updater.relaunchForUpdate()
  desk.seat.reportUpdate('staged')
  vi.advanceTimersByTime(20_001)
  expect(desk.seat.ending()).toMatchObject({ exitCode: 0 })
})

test('a build that runs from its sources never looks for updates', async () => {
  await startUpdater({ isPackaged: false })
  vi.advanceTimersByTime(24 * 60 * MINUTE)
  expect(checks).toBe(0)
  expect(updater.getUpdateState()).toEqual({ phase: 'idle', current: '1.0.0' })
})
