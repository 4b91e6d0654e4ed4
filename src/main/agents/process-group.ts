// Starts a program so that it can be stopped together with all programs that it has started itself. Agents run many
// tools.

import { type ChildProcess, spawn } from 'node:child_process'
import { inTime } from '../../shared/in-time.ts'
import { delay } from '../foundation/delay.ts'
import { tieToOmbrel } from '../foundation/system/lifeline.ts'
import { signalGroup } from '../foundation/system/signal-group.ts'

interface GroupOptions {
  folder: string
  env: NodeJS.ProcessEnv
  /** The text for the program's standard input. */
  input?: string
  onOutput: (chunk: string) => void
  onErrors: (chunk: string) => void
}

interface ProcessGroup {
  /**
   * Resolves to the exit code, or to null if a signal has ended the program. Rejects if the program can't be started.
   */
  ended: Promise<number | null>
  /** Asks the whole group to end, and kills what is still running after `graceMs`. */
  stop(graceMs?: number): void
}

const KILL_GRACE_MS = 5000
/** If the program still exists so long after it was killed, Ombrel no longer waits for it. */
const GIVE_UP_MS = 2000
/**
 * The last output may arrive only after the event that the program has ended. What the program has left running may keep
 * the output open forever.
 */
const DRAIN_MS = 400
/** How long programs that an agent has left running may take to end. */
const LEFTOVERS_MS = 1200
const LOOK_MS = 50

/**
 * Starts the program in a process group of its own. When the program ends, or Ombrel does, whatever is still running in the
 * group is ended too.
 */
export function startGroup(program: string, args: string[], options: GroupOptions): ProcessGroup {
  let child: ChildProcess
  try {
    child = spawn(program, args, {
      cwd: options.folder,
      env: options.env,
      detached: true,
      stdio: [options.input === undefined ? 'ignore' : 'pipe', 'pipe', 'pipe'],
    })
  } catch (error) {
    // For some errors, such as an argument that is too long, `spawn` throws instead of sending an "error" event.
    return { ended: Promise.reject(error), stop() {} }
  }
  child.stdout!.setEncoding('utf8').on('data', options.onOutput)
  child.stderr!.setEncoding('utf8').on('data', options.onErrors)
  // A program that ends without reading its input causes an error here. Its exit code and output tell the reason.
  child.stdin?.on('error', () => {}).end(options.input)

  const lifeline = child.pid ? tieToOmbrel(child.pid) : undefined
  const timers: NodeJS.Timeout[] = []
  const { promise, resolve, reject } = Promise.withResolvers<number | null>()
  let hasEnded = false
  const end = (settle: () => void) => {
    hasEnded = true
    lifeline?.release()
    for (const timer of timers) clearTimeout(timer)
    // A program that has left the group may keep these pipes open for hours.
    child.stdout!.destroy()
    child.stderr!.destroy()
    settle()
  }
  child.once('error', (error) => end(() => reject(error)))
  const closed = new Promise((isClosed) => child.once('close', isClosed))
  child.once('exit', async (code) => {
    let isAnyLeft = signalGroup(child.pid, 'SIGTERM')
    await inTime(DRAIN_MS, closed)
    for (let waited = 0; isAnyLeft && waited < LEFTOVERS_MS; waited += LOOK_MS) {
      await delay(LOOK_MS)
      isAnyLeft = signalGroup(child.pid, 0)
    }
    if (isAnyLeft) signalGroup(child.pid, 'SIGKILL')
    end(() => resolve(code))
  })

  return {
    ended: promise,
    stop(graceMs = KILL_GRACE_MS) {
      if (hasEnded || !child.pid) return
      signalGroup(child.pid, 'SIGTERM')
      if (timers.length > 0) return
      timers.push(
        setTimeout(() => signalGroup(child.pid, 'SIGKILL'), graceMs),
        setTimeout(() => end(() => resolve(null)), graceMs + GIVE_UP_MS),
      )
    },
  }
}
