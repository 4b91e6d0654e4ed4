import {
  closeSync,
  constants,
  copyFileSync,
  fstatSync,
  lstatSync,
  openSync,
  readSync,
  type Stats,
  writeSync,
} from 'node:fs'
import { showLife } from '../../foundation/thread-calls.ts'
import { READ_FILE_ONLY } from './read-file.ts'

/** From this size on, the system's way to copy a file may take minutes without a sign of life, unless the disk can share the content. */
const LARGE_BYTES = 50 * 1024 * 1024

/** Up to this size, reading and writing a file is more than twice as fast as the system's way to copy it. */
const SMALL_BYTES = 64 * 1024

/**
 * Copies a file to a path where nothing lies yet. Larger ones take no space where the disk can share them. Returns the state of the
 * original after that, which tells whether somebody has written to it meanwhile.
 */
export function copyFile(from: string, to: string, size: number): Stats {
  showLife()
  if (size <= SMALL_BYTES) return copyByParts(from, to)
  if (size > LARGE_BYTES) return share(from, to) ?? copyByParts(from, to)
  copyFileSync(from, to, constants.COPYFILE_FICLONE | constants.COPYFILE_EXCL)
  return lstatSync(from)
}

const chunk = Buffer.allocUnsafe(SMALL_BYTES)

/** Returns null if the disk can't share the content of files, or not with this place. */
function share(from: string, to: string): Stats | null {
  try {
    copyFileSync(from, to, constants.COPYFILE_FICLONE_FORCE | constants.COPYFILE_EXCL)
    return lstatSync(from)
  } catch {
    return null
  }
}

function copyByParts(from: string, to: string): Stats {
  const source = openSync(from, READ_FILE_ONLY)
  try {
    const target = openSync(to, 'wx', 0o600)
    try {
      for (let read = readSync(source, chunk); read > 0; read = readSync(source, chunk)) {
        showLife()
        for (let written = 0; written < read; ) written += writeSync(target, chunk, written, read - written)
      }
    } finally {
      closeSync(target)
    }
    return fstatSync(source)
  } finally {
    closeSync(source)
  }
}
