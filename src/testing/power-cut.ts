import fs from 'node:fs'
import type { FileHandle } from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { filesBelow } from '../main/foundation/read-folder.ts'

const { fsyncSync } = fs

interface WatchedDisk {
  /** Returns the files that were written since and not flushed to the disk. */
  unflushed(): string[]
  /** Empties these files, as a power cut does, and ends the watch. */
  cutPower(): void
}

export async function watchFlushes(folder: string): Promise<WatchedDisk> {
  const onDisk = new Set([...filesBelow(folder)].map(keyOf))
  fs.fsyncSync = (file) => {
    onDisk.add(keyOf(file))
    fsyncSync(file)
  }
  syncBuiltinESMExports()
  const handles = await prototypeOfHandles()
  const { sync } = handles
  handles.sync = async function (this: FileHandle) {
    onDisk.add(keyOf(this.fd))
    await sync.call(this)
  }
  const unflushed = () =>
    [...filesBelow(folder)].filter((path) => fs.lstatSync(path).size > 0 && !onDisk.has(keyOf(path)))
  return {
    unflushed,
    cutPower() {
      fs.fsyncSync = fsyncSync
      syncBuiltinESMExports()
      handles.sync = sync
      for (const path of unflushed()) fs.truncateSync(path)
    },
  }
}

/** The number of a deleted file is soon given to a new one, but not its time of birth. */
function keyOf(file: string | number): string {
  const { ino, birthtimeMs } = typeof file === 'number' ? fs.fstatSync(file) : fs.lstatSync(file)
  return `${ino} ${birthtimeMs}`
}

async function prototypeOfHandles(): Promise<FileHandle> {
  await using handle = await fs.promises.open(import.meta.filename)
  return Object.getPrototypeOf(handle)
}
