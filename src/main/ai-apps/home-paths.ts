import { homedir } from 'node:os'
import { join } from 'node:path'

/** Returns the path with the home folder in the place of "~". */
export function fromHome(path: string): string {
  return path.startsWith('~/') ? join(homedir(), path.slice(2)) : path
}

/** Writes a path as users know it, with "~" for the home folder. */
export function tilde(path: string): string {
  const home = `${homedir()}/`
  return path.startsWith(home) ? `~/${path.slice(home.length)}` : path
}
