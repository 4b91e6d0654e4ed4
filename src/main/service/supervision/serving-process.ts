import { delay } from '../../foundation/delay.ts'
import { readEndpointFile } from '../endpoint-file.ts'
import { launchdServiceInfo } from './service-agent.ts'
import { isServiceCommand, serviceBinaryTime } from './service-binary.ts'
import { whyServiceIsStale } from './service-health.ts'
import { runCommand } from './system-command.ts'

const END_POLLS = 15
const END_POLL_MS = 400

/** The process that the local service's endpoint file names. */
interface ServingProcess {
  pid: number
  startedAt: number
  commandLine: string
}

/**
 * Ends the process in the endpoint file when it isn't the one that launchd runs, or for the reason in `force`. Returns
 * why it was ended, or null when it wasn't.
 */
export async function endEndpointProcess(
  uid: string,
  { force }: { force?: string } = {},
): Promise<string | null> {
  const serving = await servingProcess()
  if (!serving) return null
  const reason =
    force ??
    whyServiceIsStale(serving.commandLine, serving.startedAt, serviceBinaryTime() ?? 0, {
      endpoint: serving.pid,
      launchd: launchdServiceInfo(uid).pid,
    })
  if (!reason) return null
  console.warn(`[backend] ${reason} (pid ${serving.pid}) — ending it`)
  await end(serving.pid)
  return reason
}

/** Ends the process in the endpoint file, even if Ombrel has not started it. */
export async function endServingProcess(): Promise<void> {
  const serving = await servingProcess()
  if (serving) await end(serving.pid)
}

/** Returns null when there is no such process, or when its id now belongs to another program. */
async function servingProcess(): Promise<ServingProcess | null> {
  const written = await readEndpointFile().catch(() => null)
  // A signal to 0 or to a negative id would end whole groups of processes.
  if (!written || !Number.isInteger(written.pid) || written.pid <= 1) return null
  const { pid, startedAt } = written
  const commandLine = runCommand('ps', '-o', 'command=', '-p', String(pid)).output.trim()
  return isServiceCommand(commandLine) ? { pid, startedAt, commandLine } : null
}

/** Asks a process to end and waits for that, at most 6 s. */
async function end(pid: number): Promise<void> {
  try {
    process.kill(pid, 'SIGTERM')
  } catch {}
  for (let poll = 0; poll < END_POLLS; poll++) {
    await delay(END_POLL_MS)
    if (hasEnded(pid)) return
  }
}

/**
 * Returns whether a process has ended. One that Ombrel had started before it restarted itself stays listed as a zombie.
 */
function hasEnded(pid: number): boolean {
  const state = runCommand('ps', '-o', 'stat=', '-p', String(pid)).output.trim()
  return state === '' || state.startsWith('Z')
}
