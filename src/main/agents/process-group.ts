// A program with everything that it starts: agents run tools, and a stop has to reach those too.

import { type ChildProcess, spawn } from 'node:child_process'

interface GroupOptions {
  folder: string
  env: NodeJS.ProcessEnv
  /** Written to the program's standard input, which is then closed; without it the program has none. */
  input?: string
  onOutput: (chunk: string) => void
  onErrors: (chunk: string) => void
}

interface ProcessGroup {
  /** The exit code, or null when a signal ended the program. Fails when the program can't be started. */
  ended: Promise<number | null>
  stop(): void
}

const KILL_GRACE_MS = 5000
/** A program that even the kill does not end is given up. */
const GIVE_UP_MS = KILL_GRACE_MS + 2000
/** What the program wrote last is still on its way when its exit is told. */
const DRAIN_MS = 400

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
    // Some refusals, such as that of an argument that is too long, are thrown and not told.
    return { ended: Promise.reject(error), stop() {} }
  }
  child.stdout!.setEncoding('utf8').on('data', options.onOutput)
  child.stderr!.setEncoding('utf8').on('data', options.onErrors)
  // A program that ends without reading its task says why elsewhere.
  child.stdin?.on('error', () => {}).end(options.input)

  const timers: NodeJS.Timeout[] = []
  const { promise, resolve, reject } = Promise.withResolvers<number | null>()
  let hasEnded = false
  const end = (settle: () => void) => {
    hasEnded = true
    for (const timer of timers) clearTimeout(timer)
    // A tool left running may hold the pipes open for hours.
    child.stdout!.destroy()
    child.stderr!.destroy()
    settle()
  }
  child.once('error', (error) => end(() => reject(error)))
  child.once('exit', (code) => setTimeout(() => end(() => resolve(code)), DRAIN_MS))

  function signal(name: NodeJS.Signals): void {
    try {
      process.kill(-child.pid!, name)
    } catch {
      child.kill(name)
    }
  }

  return {
    ended: promise,
    stop() {
      if (hasEnded || !child.pid) return
      signal('SIGTERM')
      if (timers.length > 0) return
      timers.push(
        setTimeout(() => signal('SIGKILL'), KILL_GRACE_MS),
        setTimeout(() => end(() => resolve(null)), GIVE_UP_MS),
      )
    },
  }
}
