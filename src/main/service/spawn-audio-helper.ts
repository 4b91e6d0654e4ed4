// Starts the helper that carries a meeting's sound. The local service has made three named pipes for it, and opening one
// waits for its other end. Were they opened here, a service that never opens its ends would hold the threads on which
// this process reads its files; so a shell waits for them, and then becomes the helper.

import { type ChildProcess, spawn } from 'node:child_process'
import { statSync } from 'node:fs'

export interface HelperPipes {
  stdin: string
  stdout: string
  stderr: string
}

/** The service may open its ends in any order: two processes hold the others open while the shell waits for the first. */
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

/** Answers the running helper. It is in a group of its own: what ends this application must not end a meeting's sound. */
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
    // A helper that ends at once may have ended before its shell's word is read; after "close" nothing is left to read.
    helper.once('close', (_code, signal) =>
      reject(new Error(signal ? 'fifo open timed out' : 'the pipes could not be opened')),
    )
    helper.stdout.once('data', () => resolve())
  })
  helper.stdout.destroy()
  helper.unref()
  return { process: helper, ended }
}
