import { homedir } from 'node:os'
import { join } from 'node:path'

/** A path in the data folder. The home folder is asked of the system at each use. */
export function dataPath(...parts: string[]): string {
  return join(homedir(), '.ombrel', ...parts)
}
