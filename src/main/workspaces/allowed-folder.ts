import { realpathSync } from 'node:fs'
import { homedir } from 'node:os'
import { relative, resolve, sep } from 'node:path'

const DATA = "Ombrel's own data folder can't be a workspace."
const HOME = 'Pick a project folder, not your whole home folder.'
const ABOVE_HOME = 'Pick a folder inside your home folder, not above it.'
const SYSTEM_DATA = 'That folder holds system or app data — pick a project folder instead.'
const SYSTEM = 'Pick a folder inside your home folder.'
const SYSTEM_FOLDERS = ['/System', '/Library', '/private', '/etc', '/usr']

/** Returns why agents may not work in a folder, or null if they may. A link counts as the folder that it leads to. */
export function refuseReason(path: string): string | null {
  const folder = resolve(path)
  return refuse(folder, homedir()) ?? refuse(real(folder), real(homedir()))
}

function refuse(folder: string, home: string): string | null {
  if (folder === '/' || folder === home) return HOME
  if (home.startsWith(folder + sep)) return ABOVE_HOME
  if (folder.startsWith(home + sep)) {
    const [first = ''] = relative(home, folder).split(sep)
    if (first.toLowerCase() === '.ombrel') return DATA
    return first.toLowerCase() === 'library' || first.startsWith('.') ? SYSTEM_DATA : null
  }
  return SYSTEM_FOLDERS.some((system) => folder.startsWith(system)) ? SYSTEM : null
}

function real(path: string): string {
  try {
    // On a Mac, this also returns the names with the letter case that the disk has.
    return realpathSync.native(path)
  } catch {
    return path
  }
}
