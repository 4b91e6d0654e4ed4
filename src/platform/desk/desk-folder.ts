import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'

/** A path in the desk's own corner of the data folder; the folder exists afterwards. */
export function deskPath(...parts: string[]): string {
  const folder = join(homedir(), '.ombrel', 'desk')
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  return join(folder, ...parts)
}

/** For this user's eyes only, and whole or not at all: a full disk would leave half a key, which then counts for ever. */
export function writeWhole(path: string, content: string | Uint8Array): void {
  const written = `${path}.part`
  try {
    writeFileSync(written, content, { mode: 0o600 })
    renameSync(written, path)
  } finally {
    rmSync(written, { force: true })
  }
}
