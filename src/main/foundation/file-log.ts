import { appendFileSync, mkdirSync, renameSync } from 'node:fs'
import { dirname } from 'node:path'
import { format } from 'node:util'
import { dataPath } from './data-folder.ts'
import { sizeOf } from './read-folder.ts'

const MAX_BYTES = 5 * 1024 * 1024

export function mainLogPath(): string {
  return dataPath('logs', 'main.log')
}

/** Writes every log line of the core to a file as well. Whatever runs before it is not in the file. */
export function installFileLogging(): void {
  for (const level of ['log', 'warn', 'error'] as const) {
    const toTerminal = console[level]
    console[level] = (...args: unknown[]) => {
      toTerminal(...args)
      writeLine(level, args)
    }
  }
}

// At once, so that the file holds the last line before a crash.
function writeLine(level: string, args: unknown[]): void {
  try {
    const path = mainLogPath()
    mkdirSync(dirname(path), { recursive: true })
    rotateIfNeeded(path)
    appendFileSync(path, `${new Date().toISOString()} [${level}] ${format(...args)}\n`)
  } catch {
    // The line stands in the terminal, and a failure to log must not stop what logged it.
  }
}

function rotateIfNeeded(path: string): void {
  const size = sizeOf(path)
  if (size < MAX_BYTES) return
  try {
    renameSync(path, `${path}.1`)
  } catch {
    // Then the full file goes on growing: better than no log.
  }
}
