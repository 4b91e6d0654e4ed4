import { homedir } from 'node:os'

/** Returns the path with the home folder in the place of a "~" at its beginning. Other texts stay as they are. */
export function fromHome(path: string): string {
  return path.replace(/^~(?=$|\/)/, () => homedir())
}

/** Writes a path as users know it, with "~" for the home folder. */
export function tilde(path: string): string {
  const home = `${homedir()}/`
  return path.startsWith(home) ? `~/${path.slice(home.length)}` : path
}
