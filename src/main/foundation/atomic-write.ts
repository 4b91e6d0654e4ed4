import { lstatSync, mkdirSync, readlinkSync, realpathSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import { notSaved } from './system-errors.ts'

// Folders that other software guards or synchronises may refuse renames and still allow writes.
const RENAME_REFUSED = new Set(['EPERM', 'EACCES'])

let seq = 0
let renameRefusedSaid = false

export function writeJsonAtomicSync(path: string, value: unknown, mode?: number): void {
  writeFileAtomicSync(path, JSON.stringify(value, null, 2), mode)
}

/**
 * Replaces a file whole: a reader sees the old content or the new one, and a crash leaves the old one. Throws a sentence
 * for the user when it can't be written.
 */
export function writeFileAtomicSync(path: string, content: string | Uint8Array, mode?: number): void {
  try {
    replaceWhole(fileBehind(path), content, mode)
  } catch (error) {
    throw notSaved(path, error)
  }
}

/** A file may be a link to where its owner keeps it, beside other settings or in another account's space. */
function fileBehind(path: string): string {
  if (!lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink()) return path
  try {
    return realpathSync(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
    return fileBehind(resolve(realpathSync(dirname(path)), readlinkSync(path)))
  }
}

function replaceWhole(path: string, content: string | Uint8Array, mode?: number): void {
  mkdirSync(dirname(path), { recursive: true })
  const temporary = temporaryName(path)
  try {
    writeFileSync(temporary, content, { mode })
    try {
      renameSync(temporary, path)
    } catch (error) {
      throwUnlessRefused(error)
      writeFileSync(path, content, { mode })
    }
  } finally {
    try {
      rmSync(temporary, { force: true })
    } catch {}
  }
}

/** In the target's own folder, so that the rename never crosses a file system. */
function temporaryName(path: string): string {
  seq = (seq + 1) % 1_000_000
  const random = Math.random().toString(36).slice(2, 8)
  return `${path}.tmp-${process.pid}-${seq}-${random}`
}

function throwUnlessRefused(error: unknown): void {
  const code = (error as NodeJS.ErrnoException).code ?? ''
  if (!RENAME_REFUSED.has(code)) throw error
  if (renameRefusedSaid) return
  renameRefusedSaid = true
  console.warn(`[atomicWrite] rename refused (${code}); writing files in place from now on`)
}
