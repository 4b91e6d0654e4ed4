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
