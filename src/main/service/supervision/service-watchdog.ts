/*
 * Checks the local service every 20 s and restarts it after three misses in a row, unless a
 * recording is running or the last restart is under three minutes old. A check that succeeds
 * clears the misses and applies an agent change that had to wait.
 */
import { desktop } from '../../../platform/desktop.ts'
import { runningWork } from '../../foundation/running-work.ts'
import { checkLocalService } from '../local-service.ts'
import { applyDeferredAgentChange } from './service-agent.ts'
import { restartLocalService } from './supervision.ts'

const WATCHDOG_TICK_MS = 20_000
const WATCHDOG_MISSES = 3
const WATCHDOG_MIN_GAP_MS = 180_000

let timer: NodeJS.Timeout | null = null
let watchdogMisses = 0
let watchdogLastHeal = 0

/** Restarts the local service whenever it has stopped answering, for as long as the application runs. */
export function startServiceWatchdog(): void {
  if (timer || !desktop.application.isPackaged || process.platform !== 'darwin') return
  timer = setInterval(tick, WATCHDOG_TICK_MS)
}

async function tick(): Promise<void> {
  const { reachable, error } = await checkLocalService()
  if (reachable) {
    watchdogMisses = 0
    catchUpOnAgent()
    return
  }
  watchdogMisses++
  if (watchdogMisses < WATCHDOG_MISSES || Date.now() - watchdogLastHeal < WATCHDOG_MIN_GAP_MS) return
  if (runningWork.isRecording) return
  // Both are set before the wait below, since the timer doesn't wait for a tick to finish: a check
  // during the restart would otherwise start another one.
  watchdogLastHeal = Date.now()
  watchdogMisses = 0
  console.warn(`[backend] watchdog: daemon unreachable for 60s (${error ?? ''}) — restarting it`)
  await restartLocalService().catch((failure) => console.error('[backend] watchdog restart failed:', failure))
}

function catchUpOnAgent(): void {
  // Nothing awaits a tick, so an error thrown here would become an unhandled rejection.
  try {
    applyDeferredAgentChange()
  } catch (error) {
    console.error('[backend] daemon agent setup failed:', error)
  }
}
