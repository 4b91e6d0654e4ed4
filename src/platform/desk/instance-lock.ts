// Makes sure that only one instance of Ombrel runs for each home folder. If it is started again, the second instance leaves its
// command line in a file for the first one and ends.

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

// A database transaction is the only lock in Node that the system releases when the process ends for any reason. So no old lock
// is left after a crash.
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
    // The system allows each user only a certain number of watchers, and other programs have used them up.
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
    // After a power cut, a file may be empty. This must not prevent the application from starting.
    return text ? [JSON.parse(text) as string[]] : []
  })
}
