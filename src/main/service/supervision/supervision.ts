// Starts and restarts the local service, and replaces processes that run in its place.

import type { LocalServiceStatus } from '../../../shared/contract/daemon.ts'
import { delay } from '../../foundation/delay.ts'
import { getActiveSession } from '../active-session.ts'
import { checkLocalService } from '../local-service.ts'
import { runServiceStart } from '../service-start.ts'
import {
  hasServiceAgent,
  isSupervisedByLaunchd,
  launchdServiceInfo,
  restartThroughLaunchd,
  supervisingUser,
} from './service-agent.ts'
import { isInstalledService, serviceBinaryTime, spawnService } from './service-binary.ts'
import { endEndpointProcess, endServingProcess } from './serving-process.ts'
import { runCommand } from './system-command.ts'

const START_POLL_MS = 300
const START_POLLS = 20
const LAUNCHD_START_POLLS = 27
const RESTART_POLL_MS = 200
const RESTART_POLLS = 50
/** The first launch can take this long. */
const START_MS = 60_000

/**
 * When the local service was last started; at first, when Ombrel was. Null once the local service has answered, or its
 * start has failed.
 */
let startedAt: number | null = Date.now()

/** Returns the state of the local service for pages, which also says whether it is still starting. */
export async function getServiceStatus(): Promise<LocalServiceStatus> {
  const status = await checkLocalService()
  if (status.reachable) startedAt = null
  const isStarting = startedAt !== null && Date.now() - startedAt < START_MS
  return isStarting ? { ...status, isStarting } : status
}

/** Makes sure that the local service is running when Ombrel starts, and gives it a few seconds to answer. */
export async function ensureServiceRuns(): Promise<void> {
  if ((await checkLocalService()).reachable || serviceBinaryTime() === null) return
  // launchd starts the local service. A second copy would compete with it for the endpoint file.
  if (hasServiceAgent()) {
    if ((await waitForService(LAUNCHD_START_POLLS, START_POLL_MS)).reachable) return
    console.warn(
      '[bootstrap] daemon LaunchAgent is installed but nothing is serving yet — leaving it to launchd + the watchdog',
    )
    return
  }
  try {
    spawnService((error) => console.error('[bootstrap] daemon spawn failed:', error))
  } catch (error) {
    console.error('[bootstrap] failed to spawn daemon:', error)
    return
  }
  console.log('[bootstrap] spawned ombrel-daemon --daemon')
  await waitForService(START_POLLS, START_POLL_MS)
}

/** Restarts the local service. Fails only with `requireReachable`, when the new process doesn't answer within 10 s. */
export function restartLocalService({ requireReachable = false } = {}): Promise<void> {
  return runServiceStart(() => restart(requireReachable))
}

async function restart(requireReachable: boolean): Promise<void> {
  startedAt = Date.now()
  const uid = supervisingUser()
  if (uid && isSupervisedByLaunchd()) {
    await restartThroughLaunchd(uid, requireReachable ? 'restart requested' : 'restart')
  } else {
    await endService()
    startServiceAgain()
  }
  const { reachable, error } = await waitForService(RESTART_POLLS, RESTART_POLL_MS)
  startedAt = null
  if (reachable || !requireReachable) return
  throw new Error(`still not answering after 10 s${error ? ` (${error})` : ''} — see ~/.ombrel/logs`)
}

/** Ends a process that serves instead of the one that launchd runs, and makes launchd start its own again. */
export async function restoreSupervisedService(): Promise<void> {
  const uid = supervisingUser()
  if (!uid) return
  if (await getActiveSession()) {
    console.log('[backend] daemon reconcile deferred — a recording is active')
    return
  }
  const ended = await endEndpointProcess(uid)
  const { running, state } = launchdServiceInfo(uid)
  if (ended) await restartThroughLaunchd(uid, `after ending: ${ended}`)
  else if (!running) await restartThroughLaunchd(uid, `service ${state}`)
}

async function endService(): Promise<void> {
  // Ended by name, since copies that are no longer in the endpoint file may still be running. An executable that
  // somebody has chosen may also serve other instances of Ombrel, so only the process in this endpoint file is ended.
  if (isInstalledService()) runCommand('pkill', '-x', 'ombrel-daemon')
  else await endServingProcess()
}

function startServiceAgain(): void {
  if (serviceBinaryTime() === null) return
  const failed = (error: unknown) => console.error('[backend] daemon respawn failed:', error)
  try {
    spawnService(failed)
  } catch (error) {
    failed(error)
  }
}

/** Asks the local service until it answers or the polls are used up. Returns its latest status. */
async function waitForService(polls: number, intervalMs: number): Promise<LocalServiceStatus> {
  let status: LocalServiceStatus = { reachable: false }
  // The time is limited as well, since a local service that hangs takes seconds for each poll.
  const end = Date.now() + polls * intervalMs
  for (let poll = 0; poll < polls && Date.now() <= end && !status.reachable; poll++) {
    await delay(intervalMs)
    status = await checkLocalService()
  }
  return status
}
