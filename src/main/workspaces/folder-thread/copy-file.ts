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

/** Up to this size, reading and writing a file is more than twice as fast as the system's way to copy it. */
const SMALL_BYTES = 64 * 1024

/** If a link or a pipe has just taken the place of a file, reading fails instead of reading something else or waiting forever. */
const READ_FILE_ONLY = constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK

/**
 * Copies a file to a path where nothing lies yet. Larger ones take no space where the disk can share them. Returns the state of the
 * original after that, which tells whether somebody has written to it meanwhile.
 */
export function copyFile(from: string, to: string, size: number): Stats {
  if (size <= SMALL_BYTES) return copySmall(from, to)
  copyFileSync(from, to, constants.COPYFILE_FICLONE | constants.COPYFILE_EXCL)
  return lstatSync(from)
}

const chunk = Buffer.allocUnsafe(SMALL_BYTES)

function copySmall(from: string, to: string): Stats {
  const source = openSync(from, READ_FILE_ONLY)
  try {
    const target = openSync(to, 'wx', 0o600)
    try {
      for (let read = readSync(source, chunk); read > 0; read = readSync(source, chunk)) {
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
