import { chmodSync, mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'

/** Returns a path in the data folder. The home folder is looked up at each call, so that tests can use another one. */
export function dataPath(...parts: string[]): string {
  return join(homedir(), '.ombrel', ...parts)
}

/**
 * Closes the data folder to other users of this machine, and with it everything inside, whatever the permissions of a
 * file are.
 */
export function closeDataFolder(): void {
  try {
    mkdirSync(dataPath(), { recursive: true, mode: 0o700 })
    chmodSync(dataPath(), 0o700)
  } catch (error) {
    console.warn('[files] the data folder stays open to other users of this machine:', error)
  }
}
