// How the application's own process ends, and how it starts again.

import { spawn } from 'node:child_process'

/** Runs the same command line again. The process keeps its id, so a terminal or `npm` waits for the new instance. */
export function startAgain(): never {
  const commandLine = [...process.execArgv, ...process.argv.slice(1)]
  if (process.platform !== 'win32') {
    // The process itself goes on, so nobody else tells those who tidy up at its end.
    process.emit('exit', 0)
    process.execve!(process.execPath, [process.execPath, ...commandLine])
  }
  spawn(process.execPath, commandLine, { stdio: 'inherit', detached: true }).unref()
  process.exit(0)
}

/** One Ctrl+C comes twice: from the terminal, and from the program that has started this one. */
const SAME_PRESS_MS = 1000
/** Who presses again so soon does not want to be asked. */
const INSISTING_MS = 10_000

/** The terminal's Ctrl+C is a request to quit like any other. */
export function quitOnSignals(quit: () => void): void {
  let askedAt = Number.NEGATIVE_INFINITY
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => {
      const passed = Date.now() - askedAt
      if (passed < SAME_PRESS_MS) return
      if (passed < INSISTING_MS) process.exit(1)
      askedAt = Date.now()
      quit()
    })
  }
}
