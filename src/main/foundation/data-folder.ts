import { chmodSync, mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'

/** A path in the data folder. The home folder is asked of the system at each use. */
export function dataPath(...parts: string[]): string {
  return join(homedir(), '.ombrel', ...parts)
}

/** Nobody else on this machine gets into the folder, and so to nothing that lies in it, however open that is. */
export function closeDataFolder(): void {
  try {
    mkdirSync(dataPath(), { recursive: true, mode: 0o700 })
    chmodSync(dataPath(), 0o700)
  } catch (error) {
    console.warn('[files] the data folder stays open to other users of this machine:', error)
  }
}
