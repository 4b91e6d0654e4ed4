import {
  copyFileSync,
  cpSync,
  lstatSync,
  mkdirSync,
  readFileSync,
  readlinkSync,
  realpathSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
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

export interface TextChange {
  path: string
  before: string
  after: string
}

/**
 * Changes all of these texts or none: when one can't be written, those before it get their old text back. False when
 * another program has changed one since it was read.
 */
export function changeFilesAtomicSync(changes: TextChange[]): boolean {
  const steps = changes.map((change) => {
    const file = fileBehind(change.path)
    return { ...change, file, next: temporaryName(file), previous: temporaryName(file) }
  })
  const unfinished = new Set(steps.flatMap(({ next, previous }) => [next, previous]))
  let moved = 0
  let current = ''
  try {
    for (const { file, next, previous, after } of steps) {
      current = file
      writeFileSync(next, after)
      cpSync(file, previous, { preserveTimestamps: true })
    }
    if (steps.some(({ file, before }) => readFileSync(file, 'utf8') !== before)) return false
    for (const { file, next } of steps) {
      current = file
      moved += 1
      moveOver(next, file)
    }
    return true
  } catch (error) {
    for (const { file, before, previous } of steps.slice(0, moved)) {
      // The only copy of a text that can't be taken back stays beside it.
      if (!takeBack(file, before, previous)) unfinished.delete(previous)
    }
    throw notSaved(current, error)
  } finally {
    for (const path of unfinished) removeQuietly(path)
  }
}

function takeBack(file: string, before: string, previous: string): boolean {
  try {
    if (readFileSync(file, 'utf8') !== before) moveOver(previous, file)
    return true
  } catch (error) {
    console.error(`[files] ${file} has changed, and its old text is in ${previous}:`, error)
    return false
  }
}

function moveOver(from: string, to: string): void {
  try {
    renameSync(from, to)
  } catch (error) {
    throwUnlessRefused(error)
    copyFileSync(from, to)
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
    removeQuietly(temporary)
  }
}

function removeQuietly(path: string): void {
  try {
    rmSync(path, { force: true })
  } catch {}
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
