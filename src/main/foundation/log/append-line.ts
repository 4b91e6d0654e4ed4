import { appendFileSync, mkdirSync, renameSync } from 'node:fs'
import { dirname } from 'node:path'
import { sizeOf } from '../read-folder.ts'

/**
 * Adds a line to a log or another record that nothing depends on: a line that can't be written is dropped. Once the
 * file has reached `maxBytes`, it is renamed to `<name>.1` and a new one begins.
 */
export function appendLine(path: string, line: string, maxBytes = Number.POSITIVE_INFINITY): void {
  try {
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
    rotateIfNeeded(path, maxBytes)
    appendFileSync(path, `${line}\n`, { mode: 0o600 })
  } catch {
    // Not logged, since the log itself is written by this function.
  }
}

function rotateIfNeeded(path: string, maxBytes: number): void {
  if (sizeOf(path) < maxBytes) return
  try {
    renameSync(path, `${path}.1`)
  } catch {
    // A file that can't be renamed goes on growing, which is better than losing lines.
  }
}
