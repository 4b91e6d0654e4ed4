// Copies a workspace's folder, so that several agents can do the same task without disturbing each other.

import { chmodSync, lstatSync, mkdirSync, readlinkSync, realpathSync, symlinkSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { entriesOf } from '../../foundation/read-folder.ts'
import { isRefusedWrite } from '../../foundation/system-errors.ts'
import { copyFile } from './copy-file.ts'
import { deleteFolder } from './delete-folder.ts'

export const MOST_FILES = 150_000
const MOST_MS = 25_000
const LEFT_OUT = new Set(['.ombrel', '.Trash', '.DS_Store'])

/** Throws, and leaves nothing behind, if that would take too long. */
export function copyFolder(from: string, to: string): void {
  deleteFolder(to)
  mkdirSync(to, { recursive: true, mode: 0o700 })
  try {
    copyAll(realpathSync(from), realpathSync(to))
  } catch (error) {
    deleteFolder(to)
    throw error
  }
}

function copyAll(from: string, to: string): void {
  const began = performance.now()
  let files = 0
  const folders = ['']
  for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
    for (const entry of entriesOf(join(from, folder))) {
      if (LEFT_OUT.has(entry.name)) continue
      const path = join(folder, entry.name)
      if (entry.isDirectory()) {
        mkdirSync(join(to, path))
        folders.push(path)
      } else if (entry.isSymbolicLink()) copyLink(path)
      else if (entry.isFile()) {
        if (++files > MOST_FILES) throw new Error('too many files to copy')
        if (performance.now() - began > MOST_MS) throw new Error('copying took too long here')
        copyWithTimes(join(from, path), join(to, path))
      }
    }
  }

  function copyLink(path: string): void {
    try {
      symlinkSync(movedLink(readlinkSync(join(from, path)), from, to), join(to, path))
    } catch {}
  }
}

/** Returns the target of a link in a copied folder. A full path into the folder would still lead to the original. */
export function movedLink(target: string, from: string, to: string): string {
  return target === from || target.startsWith(`${from}/`) ? to + target.slice(from.length) : target
}

/** Build tools compare the times of files. A file that can't be copied is left out. */
function copyWithTimes(from: string, to: string): void {
  try {
    const { size, mode, atimeMs, mtimeMs } = lstatSync(from)
    copyFile(from, to, size)
    utimesSync(to, atimeMs / 1000, mtimeMs / 1000)
    chmodSync(to, mode & 0o777)
  } catch (error) {
    if (isRefusedWrite(error)) throw error
  }
}
