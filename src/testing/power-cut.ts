import fs from 'node:fs'
import type { FileHandle } from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { dirname } from 'node:path'
import { filesBelow } from '../main/foundation/read-folder.ts'

const { fsyncSync } = fs

interface WatchedDisk {
  /** Returns the files that were written or deleted since, and not flushed to the disk. */
  unflushed(): string[]
  /** Does what a power cut does, and ends the watch: it empties the written ones of these files, and brings the deleted ones back. */
  cutPower(): void
}

/** A file as it is on the disk. */
interface Kept {
  path: string
  content: Buffer
  facts: fs.Stats
}

export async function watchFlushes(folder: string): Promise<WatchedDisk> {
  const onDisk = new Map<string, Kept>()
  const keep = (path: string) =>
    onDisk.set(keyOf(path), { path, content: contentOf(path), facts: fs.lstatSync(path) })
  const written = () =>
    [...filesBelow(folder)].filter((path) => fs.lstatSync(path).size > 0 && !onDisk.has(keyOf(path)))
  const deleted = () => {
    const left = new Set([...filesBelow(folder)].map(keyOf))
    return [...onDisk].filter(([key, { path }]) => !left.has(key) && !fs.existsSync(path))
  }
  const flushed = (file: number) => {
    const key = keyOf(file)
    // A deletion is on the disk once the folder is.
    for (const [gone, { path }] of deleted()) if (keyOf(folderLeftOf(path)) === key) onDisk.delete(gone)
    for (const path of filesBelow(folder)) if (keyOf(path) === key) keep(path)
  }
  for (const path of filesBelow(folder)) keep(path)
  fs.fsyncSync = (file) => {
    flushed(file)
    fsyncSync(file)
  }
  syncBuiltinESMExports()
  const handles = await prototypeOfHandles()
  const { sync } = handles
  handles.sync = async function (this: FileHandle) {
    flushed(this.fd)
    await sync.call(this)
  }
  return {
    unflushed: () => [...written(), ...deleted().map(([, { path }]) => path)],
    cutPower() {
      fs.fsyncSync = fsyncSync
      syncBuiltinESMExports()
      handles.sync = sync
      const back = deleted()
      for (const path of written()) fs.truncateSync(path)
      for (const [, kept] of back) bringBack(kept)
    },
  }
}

function bringBack({ path, content, facts }: Kept): void {
  fs.mkdirSync(dirname(path), { recursive: true })
  fs.writeFileSync(path, content)
  fs.chmodSync(path, facts.mode)
  fs.utimesSync(path, facts.atimeMs / 1000, facts.mtimeMs / 1000)
}

function folderLeftOf(path: string): string {
  const folder = dirname(path)
  return fs.existsSync(folder) ? folder : folderLeftOf(folder)
}

/** The number of a deleted file is soon given to a new one, but not its time of birth. */
function keyOf(file: string | number): string {
  const { ino, birthtimeMs } = typeof file === 'number' ? fs.fstatSync(file) : fs.lstatSync(file)
  return `${ino} ${birthtimeMs}`
}

/** A file that may not be read counts as empty. */
function contentOf(path: string): Buffer {
  try {
    return fs.readFileSync(path)
  } catch {
    return Buffer.alloc(0)
  }
}

async function prototypeOfHandles(): Promise<FileHandle> {
  await using handle = await fs.promises.open(import.meta.filename)
  return Object.getPrototypeOf(handle)
}
