// Keeps the stand-ins from running forever: all of them end when the home folder of the test is gone.

import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'

const LOOK_MS = 1000

export function endWithoutHome(): void {
  setInterval(() => {
    if (!existsSync(homedir())) process.exit(1)
  }, LOOK_MS).unref()
}

/** Waits until the process is ended. */
export function hang(isStubborn: boolean): Promise<never> {
  if (isStubborn) process.on('SIGTERM', () => {})
  return new Promise(() => setInterval(() => {}, LOOK_MS))
}

/** Starts a program that outlives the agent, and adds a line to a file of the folder ten times a second. */
export function leaveProgram(folder: string): void {
  const script =
    'for i in $(seq 3000); do [ -d "$HOME" ] && echo "$i" >> left-running.txt || exit; sleep 0.1; done'
  spawn('/bin/sh', ['-c', script], { cwd: folder, stdio: ['ignore', 'inherit', 'inherit'] }).unref()
}
