import { rmSync } from 'node:fs'

/** The endings of the log files that a database has while it is open. */
const LOGS = ['-wal', '-shm']

export function removeVectorFile(path: string): void {
  for (const end of ['', ...LOGS]) rmSync(path + end, { force: true })
}
