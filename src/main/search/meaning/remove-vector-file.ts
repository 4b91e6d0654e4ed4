import { rmSync } from 'node:fs'

/** What a database has beside it while it is open. */
const LOGS = ['-wal', '-shm']

export function removeVectorFile(path: string): void {
  rmSync(path, { force: true })
  removeLogs(path)
}

export function removeLogs(path: string): void {
  for (const end of LOGS) rmSync(path + end, { force: true })
}
