// Starts the audio helper, which carries a meeting's sound. The local service has made three named pipes for it, and
// opening such a pipe blocks until the other end is open. If Ombrel opened them itself, a local service that never
// opens its ends would block the threads with which Ombrel reads files. So a shell opens the pipes, and then becomes
// the helper.

import { type ChildProcess, spawn } from 'node:child_process'
import { statSync } from 'node:fs'

export interface HelperPipes {
  stdin: string
  stdout: string
  stderr: string
}

/**
 * Opens the three pipes and starts the helper on them, or gives up after 3 s. The local service may open its ends in
 * any order, so two processes hold the second and third pipe open while the shell waits for the first.
 */
const SHELL = `
  { sleep 3; kill -KILL 0; } & limit=$!
  sleep 9 >"$2" & out=$!
  sleep 9 >"$3" & err=$!
  exec 4<"$1" 5>"$2" 6>"$3"
  kill $limit $out $err
  wait
  echo open
  shift 3
  exec "$@" <&4 >&5 2>&6 4<&- 5>&- 6>&-
`

export interface AudioHelper {
  process: ChildProcess
  ended: Promise<{ code: number | null; signal: NodeJS.Signals | null }>
}

/**
 * Returns the running helper. It has a process group of its own, so that a signal that ends Ombrel doesn't end a
 * meeting's sound.
 */
export async function spawnAudioHelper(
  program: string,
  args: string[],
  { stdin, stdout, stderr }: HelperPipes,
): Promise<AudioHelper> {
  for (const pipe of [stdin, stdout, stderr]) {
    if (!statSync(pipe).isFIFO()) throw new Error(`not a named pipe: ${pipe}`)
  }
  const helper = spawn('/bin/sh', ['-c', SHELL, 'sh', stdin, stdout, stderr, program, ...args], {
    detached: true,
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const ended: AudioHelper['ended'] = new Promise((resolve) => {
    helper.once('exit', (code, signal) => resolve({ code, signal }))
  })
  await new Promise<void>((resolve, reject) => {
    helper.once('error', reject)
    // A helper that ends at once may do so before the shell's "open" was read. After "close" nothing is left to read.
    helper.once('close', (_code, signal) =>
      reject(new Error(signal ? 'fifo open timed out' : 'the pipes could not be opened')),
    )
    helper.stdout.once('data', () => resolve())
  })
  helper.stdout.destroy()
  helper.unref()
  return { process: helper, ended }
}
