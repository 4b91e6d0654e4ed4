import { spawnSync } from 'node:child_process'

const LIMIT_MS = 15_000

interface Outcome {
  /** Null when the command was stopped or could not run. */
  status: number | null
  output: string
  errors: string
}

/** Runs a program of the system and waits until it has ended. */
export function runCommand(program: string, ...args: string[]): Outcome {
  const ran = spawnSync(program, args, { encoding: 'utf8', timeout: LIMIT_MS, killSignal: 'SIGKILL' })
  return { status: ran.status, output: ran.stdout ?? '', errors: ran.stderr ?? '' }
}
