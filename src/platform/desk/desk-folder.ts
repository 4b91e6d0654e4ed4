import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'

/** A path in the desk's own corner of the data folder; the folder exists afterwards. */
export function deskPath(...parts: string[]): string {
  const folder = join(homedir(), '.ombrel', 'desk')
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  return join(folder, ...parts)
}
