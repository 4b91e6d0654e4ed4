import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'

const { writeFileSync } = fs

/** Plays a full disk, on which no file can be written, until it is called with `false`. */
export function setDiskFull(isFull: boolean): void {
  fs.writeFileSync = isFull ? refuse : writeFileSync
  syncBuiltinESMExports()
}

function refuse(): never {
  throw Object.assign(new Error('full'), { code: 'ENOSPC', syscall: 'write' })
}
