import { closeSync, constants, fstatSync, openSync, readSync } from 'node:fs'

/**
 * For files in folders whose content others have made. If a link or a pipe lies there, or has just taken the place of a file, opening
 * fails, instead of reading something else or waiting forever.
 */
export const READ_FILE_ONLY = constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK

/**
 * Returns at most this many bytes from the beginning of a file, and null if no plain file that can be read lies there.
 */
export function readFileStart(path: string, mostBytes: number): { bytes: Buffer; isWhole: boolean } | null {
  let file: number | undefined
  try {
    file = openSync(path, READ_FILE_ONLY)
    const stats = fstatSync(file)
    if (!stats.isFile()) return null
    const bytes = Buffer.alloc(Math.min(stats.size, mostBytes))
    let filled = 0
    for (let read = -1; read !== 0 && filled < bytes.length; filled += read) {
      read = readSync(file, bytes, filled, bytes.length - filled, null)
    }
    return { bytes: bytes.subarray(0, filled), isWhole: stats.size <= mostBytes }
  } catch {
    return null
  } finally {
    if (file !== undefined) closeSync(file)
  }
}
