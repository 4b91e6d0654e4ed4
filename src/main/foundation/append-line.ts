import { appendFileSync, mkdirSync, renameSync } from 'node:fs'
import { dirname } from 'node:path'
import { sizeOf } from './read-folder.ts'

/**
 * Adds a line to a record that nobody waits for, so a line that can't be written is left out. Once the file has `maxBytes`
 * it makes room for a new one, as `<name>.1`.
 */
export function appendLine(path: string, line: string, maxBytes = Number.POSITIVE_INFINITY): void {
  try {
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
    rotateIfNeeded(path, maxBytes)
    appendFileSync(path, `${line}\n`, { mode: 0o600 })
  } catch {
    // The log can't tell either: it is written in this way itself.
  }
}

function rotateIfNeeded(path: string, maxBytes: number): void {
  if (sizeOf(path) < maxBytes) return
  try {
    renameSync(path, `${path}.1`)
  } catch {
    // Then the full file goes on growing: better than no record.
  }
}
