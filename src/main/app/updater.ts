// Keeps an installed build up to date. The desktop downloads an update and prepares it by itself. This module tells the
// pages how far that is, and restarts Ombrel, but never during a meeting or work that would be lost.

import { desktop } from '../../platform/desktop.ts'
import type { RelaunchStatus, UpdateState } from '../../shared/contract/update.ts'
import { type LastingWork, runningWork, workUnderWay } from '../foundation/running-work.ts'
import { pushToAll } from '../windows/push.ts'

const FIRST_CHECK_MS = 10_000
const CHECK_MS = 6 * 60 * 60_000
const DOWNLOAD_STALL_MS = 15 * 60_000
const QUIT_PATIENCE_MS = 10_000

let state: Omit<UpdateState, 'current'> = { phase: 'idle' }
let downloadWatch: NodeJS.Timeout | undefined
let hasStalled = false
/** The user has asked for the restart while the update was still being prepared. */
let isInstallArmed = false
let isWatchingQuit = false

export function getUpdateState(): UpdateState {
  return { current: desktop.application.version, ...state }
}

export function initAutoUpdater(): void {
  if (!desktop.application.isPackaged) return
  const { updates } = desktop
  updates.on('available', (version) => {
    if (isReady(version)) return
    set({ phase: 'downloading', version, error: undefined })
    watchDownload()
  })
  updates.on('downloaded', (version) => {
    clearTimeout(downloadWatch)
    if (!isReady(version)) set({ phase: 'staging', version, notesUrl: '/download', error: undefined })
  })
  updates.on('staged', () => {
    if (state.phase !== 'staging' && state.phase !== 'downloading') return
    set({ phase: 'ready', error: undefined })
    if (isInstallArmed) watchQuit()
    isInstallArmed = false
  })
  updates.on('failed', (error) => {
    clearTimeout(downloadWatch)
    if (state.phase === 'ready') return
    // The user's click was meant for this update. A later one must not restart the application unexpectedly.
    isInstallArmed = false
    set({ phase: 'error', error: error.message })
  })
  traceQuit()
  setTimeout(check, FIRST_CHECK_MS).unref()
  setInterval(check, CHECK_MS).unref()
}

/** Restarts Ombrel into the new version. To be called when the user asks for that. */
export function relaunchForUpdate(): { status: RelaunchStatus } {
  const { phase } = state
  if (phase !== 'ready' && phase !== 'staging') {
    console.log(`[updater] restart clicked while ${phase} — nothing to install`)
    return { status: 'not-ready' }
  }
  const work = workInTheWay()
  if (work) {
    console.log(`[updater] restart clicked while ${work} — deferred`)
    return { status: 'deferred' }
  }
  if (phase === 'staging') {
    console.log(`[updater] restart clicked while staging — ${isInstallArmed ? 'already armed' : 'armed'}`)
    if (!isInstallArmed) quitAndInstall()
    isInstallArmed = true
    return { status: 'staging' }
  }
  console.log('[updater] restart clicked → quitAndInstall')
  quitAndInstall()
  watchQuit()
  return { status: 'quitting' }
}

function set(patch: Partial<typeof state>): void {
  const before = state.phase
  state = { ...state, ...patch }
  const { phase, version, error } = state
  if (phase !== before) {
    const about = `${version ? ` (${version})` : ''}${error ? `: ${error}` : ''}`
    console.log(`[updater] ${before} → ${phase}${about}`)
  }
  pushToAll('update:state', getUpdateState())
}

function isReady(version: string | undefined): boolean {
  return state.phase === 'ready' && state.version === version
}

function check(): void {
  if (hasStalled) {
    hasStalled = false
    console.warn('[updater] previous download stalled — checking for the update afresh')
  }
  // A failed check is also reported by the event `failed`, which is handled above.
  desktop.updates.check().catch(() => {})
}

function watchDownload(): void {
  hasStalled = false
  clearTimeout(downloadWatch)
  downloadWatch = setTimeout(() => {
    if (state.phase !== 'downloading') return
    hasStalled = true
    set({
      phase: 'error',
      error: "The update download is taking longer than expected — we'll try again on the next check.",
    })
  }, DOWNLOAD_STALL_MS)
  downloadWatch.unref()
}

function workInTheWay(): 'recording' | LastingWork | null {
  return runningWork.isRecording ? 'recording' : (workUnderWay()[0] ?? null)
}

/** Quits a moment later, so that the page gets its answer before its window closes. */
function quitAndInstall(): void {
  setImmediate(() => desktop.updates.quitAndInstall())
}

/**
 * Makes sure that a restart really happens: if Ombrel is still running after a while, closes its windows, and finally
 * exits. A meeting that has begun in the meantime prevents this.
 */
function watchQuit(): void {
  if (isWatchingQuit) return
  isWatchingQuit = true
  setTimeout(closeWindowsAndAskAgain, QUIT_PATIENCE_MS)
}

function closeWindowsAndAskAgain(): void {
  if (standsDown()) return
  const windows = desktop.windows.all()
  const left = windows.map(
    (window) => `${window.id}:${window.title() || '?'}${window.isVisible() ? '' : ' (hidden)'}`,
  )
  console.warn(
    `[updater] still running 10 s after quitAndInstall — windows left: ${left.join(', ') || 'none'}; closing them and asking again`,
  )
  for (const window of windows) window.destroy()
  quitAndInstall()
  setTimeout(exitAnyway, QUIT_PATIENCE_MS)
}

function exitAnyway(): void {
  if (standsDown()) return
  console.warn(
    '[updater] still running 20 s after quitAndInstall — exiting; macOS installs the update and relaunches',
  )
  desktop.application.exit(0)
}

function standsDown(): boolean {
  if (!workInTheWay()) return false
  console.log('[updater] restart escalation stood down — something runs that it would cut off')
  isWatchingQuit = false
  return true
}

function traceQuit(): void {
  desktop.on('before-quit', (attempt) =>
    console.log(`[updater] before-quit${attempt.prevented ? ' — prevented (quit cancelled)' : ''}`),
  )
  desktop.on('will-quit', () => console.log('[updater] will-quit'))
  desktop.on('quit', (exitCode) => console.log(`[updater] quit (${exitCode})`))
}
