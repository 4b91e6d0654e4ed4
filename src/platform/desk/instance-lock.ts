// One running application for each home folder. A further start leaves its command line for the first and ends.

import { mkdirSync, readdirSync, readFileSync, rmSync, watch } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { deskPath, writeWhole } from './desk-folder.ts'

const LOOK_MS = 1000

export interface InstanceLock {
  take(): boolean
  release(): void
}

export function createInstanceLock(onFurtherStart: (commandLine: string[]) => void): InstanceLock {
  let lock: DatabaseSync | null = null
  let stopWatching = () => {}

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
      stopWatching = follow(starts, () => {
        for (const commandLine of takeCommandLines(starts)) onFurtherStart(commandLine)
      })
      return true
    },
    release() {
      stopWatching()
      lock?.close()
      lock = null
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

function follow(folder: string, look: () => void): () => void {
  try {
    const watcher = watch(folder, look).unref()
    return () => watcher.close()
  } catch {
    // Other programs have used up the watches that the system gives a user.
    const timer = setInterval(look, LOOK_MS).unref()
    return () => clearInterval(timer)
  }
}

function leaveCommandLine(folder: string): void {
  writeWhole(join(folder, `${process.pid}.json`), JSON.stringify(process.argv))
}

function takeCommandLines(folder: string): string[][] {
  const names = readdirSync(folder).filter((name) => name.endsWith('.json'))
  return names.flatMap((name) => {
    const path = join(folder, name)
    const text = readFileSync(path, 'utf8')
    rmSync(path)
    // A power cut leaves empty files, and one of them must not keep the application from starting.
    return text ? [JSON.parse(text) as string[]] : []
  })
}
