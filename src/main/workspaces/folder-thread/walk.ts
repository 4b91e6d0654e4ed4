import { type Dirent, lstatSync, readdirSync } from 'node:fs'
import { showLife } from '../../foundation/thread-calls.ts'
import { type Entry, entryOf } from './entries.ts'
import { isFileLeftOut, isFolderLeftOut } from './left-out.ts'

interface Walk {
  root: string
  mostFiles: number
  /** A folder below `root` to which the walk is limited. */
  within?: string
  /** Gets the path below `root`, and what lies there. Folders come before what they hold. */
  found: (path: string, entry: Entry) => void
  /** Decides about folders. If absent, `isFolderLeftOut` does. */
  isLeftOut?: (path: string, parent: string, name: string) => boolean
  /** Gets the folders that were left out, or that can't be read. */
  leftOut?: (path: string) => void
}

/** Goes through everything in a workspace's folder. Returns false if it held too many files and the rest is missing. */
export function walk({ root, mostFiles, within = '', found, isLeftOut, leftOut }: Walk): boolean {
  let files = 0
  const folders = [within]
  for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
    const entries = list(root, folder)
    if (!entries) leftOut?.(folder)
    for (const listed of entries ?? []) {
      const { name } = listed
      const path = folder ? `${folder}/${name}` : name
      if (listed.isFile() ? isFileLeftOut(name) : isSkipped(path, folder, name)) continue
      const entry = read(`${root}/${path}`)
      if (!entry) continue
      if (entry.kind === 'folder') folders.push(path)
      else if (++files > mostFiles) return false
      showLife()
      found(path, entry)
    }
  }
  return true

  function isSkipped(path: string, parent: string, name: string): boolean {
    const isSkipped = isLeftOut ? isLeftOut(path, parent, name) : isFolderLeftOut(root, parent, name)
    if (isSkipped) leftOut?.(path)
    return isSkipped
  }
}

/** Returns null for a folder that can't be read. */
function list(root: string, folder: string): Dirent[] | null {
  if (!folder) return readdirSync(root, { withFileTypes: true })
  try {
    return readdirSync(`${root}/${folder}`, { withFileTypes: true })
  } catch {
    return null
  }
}

/** Returns null for what has just gone. */
function read(path: string): Entry | null {
  try {
    const stats = lstatSync(path, { throwIfNoEntry: false })
    return stats ? entryOf(path, stats) : null
  } catch {
    return { kind: 'other' }
  }
}
