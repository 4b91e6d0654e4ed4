// Folders that tests and measurements make for themselves. Only such a folder can be deleted here, so that a mistake in a test never
// costs the files of whoever runs it.

import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const made = new Set<string>()
// Whatever is still there at the end, even after a failure or Ctrl+C.
process.on('exit', () => made.forEach(removeOwnFolder))

/** Makes an empty folder in the temp folder. Its name begins with "ombrel-" and the given word. */
export function makeOwnFolder(word: string): string {
  const folder = mkdtempSync(join(tmpdir(), `ombrel-${word}-`))
  made.add(folder)
  return folder
}

export function isOwnFolder(folder: string | undefined): boolean {
  return folder !== undefined && made.has(folder)
}

/** Deletes a folder that this process has made. It tries several times, since programs that were started may still write to it. */
export function removeOwnFolder(folder: string): void {
  if (!made.has(folder)) throw new Error(`This folder stays, since this process has not made it: ${folder}`)
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
}
