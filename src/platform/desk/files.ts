// What the desk's file dialogs see of this machine's folders, and where dropped files are kept.

import { createWriteStream, mkdtempSync, rmSync } from 'node:fs'
import { mkdir, readdir, stat } from 'node:fs/promises'
import { homedir, tmpdir } from 'node:os'
import { basename, dirname, join, resolve } from 'node:path'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { creatingRefusal, openingRefusal } from './folder-refusals.ts'
import type { FolderEntry, FolderView } from './wire.ts'

let lastFolder: string | null = null

/** Opens the last folder when none is named; a path that starts with "~" lies in the home folder. */
export async function openFolder(asked: string): Promise<FolderView> {
  if (!asked) return openPath(lastFolder ?? homedir()).catch(() => openPath(homedir()))
  return openPath(
    resolve(
      homedir(),
      asked.replace(/^~(?=$|[/\\])/, () => homedir()),
    ),
  )
}

async function openPath(path: string): Promise<FolderView> {
  const names = await readdir(path).catch((error) => {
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
  await mkdir(path).catch((error) => {
    throw creatingRefusal(error, path)
  })
  return openPath(path)
}

async function entry(folder: string, name: string): Promise<FolderEntry | null> {
  try {
    const facts = await stat(join(folder, name))
    return { name, isFolder: facts.isDirectory(), size: facts.size, changedAt: facts.mtimeMs }
  } catch {
    // A link to nowhere, or a file that has just gone.
    return null
  }
}

function byName(one: FolderEntry, other: FolderEntry): number {
  return one.name.localeCompare(other.name, undefined, { numeric: true })
}

let dropFolder: string | null = null

/** A browser does not tell where a dropped file lies, so the core gets a copy. It lives as long as this process. */
export async function keepDroppedFile(name: string, content: Readable): Promise<string> {
  dropFolder ??= makeDropFolder()
  const folder = mkdtempSync(join(dropFolder, 'drop-'))
  const path = join(folder, basename(name.replaceAll('\\', '/')) || 'file')
  await pipeline(content, createWriteStream(path, { mode: 0o600 }))
  return path
}

function makeDropFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'ombrel-'))
  process.once('exit', () => rmSync(folder, { recursive: true, force: true }))
  return folder
}
