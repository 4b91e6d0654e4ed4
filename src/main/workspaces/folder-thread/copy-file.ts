import { constants, copyFileSync, readFileSync, writeFileSync } from 'node:fs'

/** Up to this size, reading and writing a file is more than twice as fast as the system's way to copy it. */
const SMALL_BYTES = 64 * 1024

/** If a link or a pipe has just taken the place of a file, reading fails instead of reading something else or waiting forever. */
const READ_FILE_ONLY = constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK

/** Copies a file to a path where nothing lies yet. Larger ones take no space where the disk can share them. */
export function copyFile(from: string, to: string, size: number): void {
  if (size > SMALL_BYTES) copyFileSync(from, to, constants.COPYFILE_FICLONE | constants.COPYFILE_EXCL)
  else writeFileSync(to, readFileSync(from, { flag: READ_FILE_ONLY }), { flag: 'wx', mode: 0o600 })
}
