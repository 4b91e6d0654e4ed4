// On macOS, launchd starts the local service, restarts it after any exit, and lets it outlive Ombrel.

import { existsSync, rmSync, writeFileSync } from 'node:fs'
import { dataPath } from '../../foundation/data-folder.ts'
import { delay } from '../../foundation/delay.ts'
import { runningWork } from '../../foundation/running-work.ts'
import { describeAgent, installedText, launchAgentFile, replaceAgent, userId } from './launch-agent.ts'
import { isInstalledService, serviceBinaryPath, serviceBinaryTime } from './service-binary.ts'
import { runCommand } from './system-command.ts'

interface LaunchdServiceInfo {
  running: boolean
  pid: number | null
  state: string
}

const LABEL = 'app.ombrel.ombrel.daemon'
const UNLOAD_POLLS = 40
const UNLOAD_POLL_MS = 200
const BOOTSTRAP_TRIES = 12
const BOOTSTRAP_RETRY_MS = 300

/** A change of the agent has to wait because a recording was running. */
let isChangeDeferred = false

/**
 * Returns the id of the user whose launchd runs the local service. Returns null on other systems, and when the
 * environment names another executable.
 */
export function supervisingUser(): string | null {
  return process.platform === 'darwin' && isInstalledService() ? userId() : null
}

/**
 * Returns whether launchd is expected to start the local service, though it may have refused the latest property list.
 */
export function hasServiceAgent(): boolean {
  return supervisingUser() !== null && (existsSync(launchAgentFile(LABEL)) || existsSync(markerFile()))
}

/** Returns whether launchd has accepted the local service, so that a restart has to go through it. */
export function isSupervisedByLaunchd(): boolean {
  return existsSync(launchAgentFile(LABEL)) && existsSync(markerFile())
}

export function launchdServiceInfo(uid: string): LaunchdServiceInfo {
  const { status, output } = runCommand('launchctl', 'print', serviceTarget(uid))
  const pid = /\bpid = (\d+)/.exec(output)?.[1]
  const state = /state = (.*)/.exec(output)?.[1]?.trim()
  return {
    running: pid !== undefined,
    pid: pid === undefined ? null : Number(pid),
    state: state ?? (status === 0 ? 'unknown' : 'not loaded'),
  }
}

/** Updates launchd's agent for the local service to this build. A change waits until no recording is running. */
export function ensureServiceAgent(forceRestart: boolean): void {
  const uid = supervisingUser()
  if (!uid || serviceBinaryTime() === null) return
  // `throttleSeconds` was once two hours. In that time an MCP bridge started a second local service, which nobody
  // supervised.
  const agent = describeAgent({
    label: LABEL,
    programArguments: [serviceBinaryPath(), '--daemon'],
    throttleSeconds: 60,
    logName: 'daemon-launchd.log',
  })
  const installed = installedText(agent)
  const isCurrent = installed === agent.text

  if (isCurrent && !forceRestart) {
    runCommand('launchctl', 'bootstrap', `gui/${uid}`, agent.file)
    writeMarker()
    isChangeDeferred = false
    return
  }
  if (runningWork.isRecording) {
    isChangeDeferred = true
    const change = isCurrent ? 'restart' : 'update'
    console.log(`[backend] daemon LaunchAgent ${change} deferred — a recording is active`)
    return
  }
  isChangeDeferred = false
  if (installed) runCommand('launchctl', 'unload', agent.file)
  const { status, errors } = replaceAgent(agent, uid)
  if (status === 0) {
    console.log('[backend] daemon LaunchAgent installed + bootstrapped')
    writeMarker()
  } else {
    console.error(`[backend] launchctl bootstrap ${LABEL} failed (${status ?? 'timeout'}): ${errors}`)
    removeMarker()
  }
}

/** Makes a change of the agent that had to wait for a recording. */
export function applyDeferredAgentChange(): void {
  if (!isChangeDeferred || runningWork.isRecording) return
  console.log('[backend] recording over — applying the deferred LaunchAgent update')
  ensureServiceAgent(false)
}

/** Makes launchd end the local service and start it again. It may take a while to answer afterwards. */
export async function restartThroughLaunchd(uid: string, why: string): Promise<void> {
  const bootout = runCommand('launchctl', 'bootout', serviceTarget(uid))
  let waits = 0
  while (waits < UNLOAD_POLLS && runCommand('launchctl', 'print', serviceTarget(uid)).status === 0) {
    waits++
    await delay(UNLOAD_POLL_MS)
  }
  let tries = 1
  let bootstrap = runCommand('launchctl', 'bootstrap', `gui/${uid}`, launchAgentFile(LABEL))
  while (bootstrap.status !== 0 && tries < BOOTSTRAP_TRIES) {
    await delay(BOOTSTRAP_RETRY_MS)
    tries++
    bootstrap = runCommand('launchctl', 'bootstrap', `gui/${uid}`, launchAgentFile(LABEL))
  }
  const failure = bootstrap.status === 0 ? '' : `: ${bootstrap.errors.trim()}`
  console.log(
    `[backend] daemon service bounced (${why}) — bootout ${bootout.status ?? 'timeout'}, ` +
      `unloaded after ${waits} poll(s), bootstrap ${bootstrap.status ?? 'timeout'} on try ${tries}${failure}`,
  )
}

function serviceTarget(uid: string): string {
  return `gui/${uid}/${LABEL}`
}

function markerFile(): string {
  return dataPath('supervised')
}

function writeMarker(): void {
  try {
    writeFileSync(markerFile(), '')
  } catch (error) {
    console.error('[backend] could not write supervisor marker:', error)
  }
}

function removeMarker(): void {
  try {
    rmSync(markerFile(), { force: true })
  } catch {}
}
