// One running application for each home folder. A further start leaves its command line for the first and ends.

import {
  type FSWatcher,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  watch,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { deskPath } from './desk-folder.ts'

export interface InstanceLock {
  take(): boolean
  release(): void
}

export function createInstanceLock(onFurtherStart: (commandLine: string[]) => void): InstanceLock {
  let lock: DatabaseSync | null = null
  let watcher: FSWatcher | null = null

  return {
    take() {
      if (lock) return true
      const starts = deskPath('starts')
      mkdirSync(starts, { recursive: true, mode: 0o700 })
      lock = lockFile(deskPath('instance.lock'))
      if (!lock) {
        leaveCommandLine(starts)
        return false
      }
      takeCommandLines(starts)
      watcher = watch(starts, () => {
        for (const commandLine of takeCommandLines(starts)) onFurtherStart(commandLine)
      }).unref()
      return true
    },
    release() {
      watcher?.close()
      lock?.close()
      watcher = lock = null
    },
  }
}

// A database transaction is the one lock that Node offers which the system itself lets go when the process ends,
// however it ends: no stale lock stays behind after a crash.
function lockFile(path: string): DatabaseSync | null {
  const database = new DatabaseSync(path)
  try {
    database.exec('BEGIN EXCLUSIVE')
    return database
  } catch (error) {
    database.close()
    if (/locked/.test(String(error))) return null
    throw error
  }
}

function leaveCommandLine(folder: string): void {
  const written = join(folder, `${process.pid}.part`)
  writeFileSync(written, JSON.stringify(process.argv), { mode: 0o600 })
  renameSync(written, join(folder, `${process.pid}.json`))
}

function takeCommandLines(folder: string): string[][] {
  const names = readdirSync(folder).filter((name) => name.endsWith('.json'))
  return names.map((name) => {
    const path = join(folder, name)
    const commandLine: string[] = JSON.parse(readFileSync(path, 'utf8'))
    rmSync(path)
    return commandLine
  })
}
