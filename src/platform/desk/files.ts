// Reads this machine's folders for the desk's file dialogs, and stores files that are dropped onto a page.

// Node loads `promises` when it is first used, while an import of "node:fs/promises" would delay each start.
import { mkdirSync, mkdtempSync, promises } from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, join, resolve } from 'node:path'
import type { Readable } from 'node:stream'
import { deskPath } from './desk-folder.ts'
import { creatingRefusal, openingRefusal } from './folder-refusals.ts'
import type { FolderEntry, FolderView } from './wire.ts'

let lastFolder: string | null = null

/** Reads a folder, also by the path of a file in it; without a path, the one that was opened last. "~" stands for the home folder. */
export async function openFolder(asked: string): Promise<FolderView> {
  if (!asked) return openPath(lastFolder ?? homedir()).catch(() => openPath(homedir()))
  const path = resolve(
    homedir(),
    asked.replace(/^~(?=$|[/\\])/, () => homedir()),
  )
  const facts = await promises.stat(path).catch(() => null)
  return facts?.isFile() ? { ...(await openPath(dirname(path))), chosen: basename(path) } : openPath(path)
}

async function openPath(path: string): Promise<FolderView> {
  const names = await promises.readdir(path).catch((error) => {
    throw openingRefusal(error, path)
  })
  const entries = await Promise.all(
    names.filter((name) => !name.startsWith('.')).map((name) => entry(path, name)),
  )
  lastFolder = path
  return {
    path,
    parent: dirname(path) === path ? null : dirname(path),
    home: homedir(),
    entries: entries.filter((found) => found !== null).sort(byName),
  }
}

export async function createFolder(parent: string, name: string): Promise<FolderView> {
  const path = join(parent, basename(name))
  await promises.mkdir(path).catch((error) => {
    throw creatingRefusal(error, path)
  })
  return openPath(path)
}

async function entry(folder: string, name: string): Promise<FolderEntry | null> {
  try {
    const facts = await promises.stat(join(folder, name))
    return { name, isFolder: facts.isDirectory(), size: facts.size, changedAt: facts.mtimeMs }
  } catch {
    // This is a link to nowhere, or the file has just been deleted.
    return null
  }
}

function byName(one: FolderEntry, other: FolderEntry): number {
  return one.name.localeCompare(other.name, undefined, { numeric: true })
}

const droppedFiles = () => deskPath('dropped')

/** Stores a copy of a dropped file and returns its path, since a browser doesn't tell where the file is. */
export async function keepDroppedFile(name: string, content: Readable): Promise<string> {
  mkdirSync(droppedFiles(), { recursive: true, mode: 0o700 })
  const folder = mkdtempSync(join(droppedFiles(), 'drop-'))
  const path = join(folder, basename(name.replaceAll('\\', '/')) || 'file')
  await promises.writeFile(path, content, { mode: 0o600 })
  return path
}

/** Dropped files are kept this long, since a message that is still being written can need its documents for days. */
const KEPT_MS = 14 * 24 * 60 * 60 * 1000

export async function forgetOldDrops(): Promise<void> {
  for (const drop of await promises.readdir(droppedFiles()).catch(() => [])) {
    const folder = join(droppedFiles(), drop)
    try {
      const { mtimeMs } = await promises.stat(folder)
      if (Date.now() - mtimeMs > KEPT_MS) await promises.rm(folder, { recursive: true, force: true })
    } catch (error) {
      console.warn(`[desk] ${folder} is left over:`, error)
    }
  }
}
