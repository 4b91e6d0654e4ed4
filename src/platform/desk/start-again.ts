/** Replaces this process by a new run of the same command line. It keeps its id, so a terminal or `npm` still waits for it. */
export function startAgain(): never {
  const commandLine = [...process.execArgv, ...process.argv.slice(1)]
  if (process.platform !== 'win32') {
    // `execve` doesn't emit "exit", but the listeners that tidy up at the end of the process need it.
    process.emit('exit', 0)
    process.execve!(process.execPath, [process.execPath, ...commandLine])
  }
  // Only Windows needs this module, so it isn't loaded at each start.
  const { spawn } = process.getBuiltinModule('node:child_process')
  spawn(process.execPath, commandLine, { stdio: 'inherit', detached: true }).unref()
  process.exit(0)
}
