import type { DaemonStatus } from '../../../shared/contract/system.ts'
import { delay } from '../../foundation/delay.ts'
import { runCommand } from '../../foundation/system/system-command.ts'
import { getActiveSession } from '../active-session.ts'
import { getDaemonStatus } from '../local-service.ts'
import { bringUp } from './coming-up.ts'
import {
  bounceDaemonService,
  daemonAgentInstalled,
  daemonServiceInfo,
  daemonSupervised,
  supervisingUser,
} from './service-agent.ts'
import { daemonBinaryTime, isInstalledDaemon, spawnDaemon } from './service-binary.ts'
import { endEndpointProcess, endServingProcess } from './serving-process.ts'

const START_POLL_MS = 300
const START_POLLS = 20
const LAUNCHD_START_POLLS = 27
const RESTART_POLL_MS = 200
const RESTART_POLLS = 50
/** The first launch can take this long. */
const START_MS = 60_000

/** When the service was started last; at first that is when Ombrel was. Null once it has answered or failed to. */
let startedAt: number | null = Date.now()

/** How the service is, as pages are told. */
export async function getServiceStatus(): Promise<DaemonStatus> {
  const status = await getDaemonStatus()
  if (status.reachable) startedAt = null
  const isStarting = startedAt !== null && Date.now() - startedAt < START_MS
  return isStarting ? { ...status, isStarting } : status
}

/** Makes sure at start-up that the service runs, and gives it a few seconds to answer. */
export async function ensureDaemonRunning(): Promise<void> {
  if ((await getDaemonStatus()).reachable || daemonBinaryTime() === null) return
  // A second copy beside launchd's would fight it for the endpoint.
  if (daemonAgentInstalled()) {
    if ((await pollDaemon(LAUNCHD_START_POLLS, START_POLL_MS)).reachable) return
    console.warn(
      '[bootstrap] daemon LaunchAgent is installed but nothing is serving yet — leaving it to launchd + the watchdog',
    )
    return
  }
  try {
    spawnDaemon((error) => console.error('[bootstrap] daemon spawn failed:', error))
  } catch (error) {
    console.error('[bootstrap] failed to spawn daemon:', error)
    return
  }
  console.log('[bootstrap] spawned ombrel-daemon --daemon')
  await pollDaemon(START_POLLS, START_POLL_MS)
}

/** Restarts the service. Fails only when the caller requires an answer of the new one and none comes in 10 s. */
export function restartDaemon({ requireReachable = false } = {}): Promise<void> {
  return bringUp(() => restart(requireReachable))
}

async function restart(requireReachable: boolean): Promise<void> {
  startedAt = Date.now()
  const uid = supervisingUser()
  if (uid && daemonSupervised()) {
    await bounceDaemonService(uid, requireReachable ? 'restart requested' : 'restart')
  } else {
    await endDaemon()
    respawnDaemon()
  }
  const { reachable, error } = await pollDaemon(RESTART_POLLS, RESTART_POLL_MS)
  startedAt = null
  if (reachable || !requireReachable) return
  throw new Error(`still not answering after 10 s${error ? ` (${error})` : ''} — see ~/.ombrel/logs`)
}

/** Ends a process that serves in the place of launchd's instance, and has launchd start its own. */
export async function reconcileRunningDaemon(): Promise<void> {
  const uid = supervisingUser()
  if (!uid) return
  if (await getActiveSession()) {
    console.log('[backend] daemon reconcile deferred — a recording is active')
    return
  }
  const ended = await endEndpointProcess(uid)
  const { running, state } = daemonServiceInfo(uid)
  if (ended) await bounceDaemonService(uid, `after ending: ${ended}`)
  else if (!running) await bounceDaemonService(uid, `service ${state}`)
}

async function endDaemon(): Promise<void> {
  // By name, since copies that lost the endpoint file to another one run on. Somebody's own executable may have
  // namesakes that belong to other instances, so only the process that serves this one is ended.
  if (isInstalledDaemon()) runCommand('pkill', '-x', 'ombrel-daemon')
  else await endServingProcess()
}

function respawnDaemon(): void {
  if (daemonBinaryTime() === null) return
  const failed = (error: unknown) => console.error('[backend] daemon respawn failed:', error)
  try {
    spawnDaemon(failed)
  } catch (error) {
    failed(error)
  }
}

/** Asks the service until it answers or the polls are used up; gives its latest status. */
async function pollDaemon(polls: number, intervalMs: number): Promise<DaemonStatus> {
  let status: DaemonStatus = { reachable: false }
  // One that hangs takes seconds for each poll.
  const end = Date.now() + polls * intervalMs
  for (let poll = 0; poll < polls && Date.now() <= end && !status.reachable; poll++) {
    await delay(intervalMs)
    status = await getDaemonStatus()
  }
  return status
}
