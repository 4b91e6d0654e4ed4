import {
  chmodSync,
  copyFileSync,
  lstatSync,
  mkdirSync,
  readFileSync,
  readlinkSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { open } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { dataPath } from './data-folder.ts'
import { notSaved } from './system/system-errors.ts'

// Folders that other software guards or synchronises may refuse renames and still allow writes.
const RENAME_REFUSED = new Set(['EPERM', 'EACCES'])

const OWNER_ONLY = 0o600

let seq = 0
let renameRefusedSaid = false

export function writeJsonAtomicSync(path: string, value: unknown, mode?: number): void {
  writeFileAtomicSync(path, JSON.stringify(value, null, 2), mode)
}

/**
 * Replaces a file whole: a reader sees the old content or the new one, and a crash leaves the old one. Throws a sentence
 * for the user when it can't be written. `modifiedAt` is for files whose time says how old their content is.
 */
export function writeFileAtomicSync(
  path: string,
  content: string | Uint8Array,
  mode?: number,
  modifiedAt?: number,
): void {
  try {
    replaceWhole(fileBehind(path), content, mode, modifiedAt)
  } catch (error) {
    throw notSaved(path, error)
  }
}

/**
 * Replaces a large file of the data folder as `writeFileAtomicSync` does, while others run. Whoever writes it again must
 * wait for this to end.
 */
export async function writeFileInBackground(path: string, parts: Uint8Array[]): Promise<void> {
  try {
    const file = fileBehind(path)
    makeFolderOf(file)
    const temporary = temporaryName(file)
    try {
      await writeParts(temporary, parts)
      setMode(temporary, modeFor(file))
      moveOver(temporary, file)
    } finally {
      removeQuietly(temporary)
    }
  } catch (error) {
    throw notSaved(path, error)
  }
}

async function writeParts(path: string, parts: Uint8Array[]): Promise<void> {
  const file = await open(path, 'w', OWNER_ONLY)
  try {
    const { bytesWritten } = await file.writev(parts)
    // A disk that gets full ends a write early, and only the next one says why.
    const isWhole = bytesWritten === parts.reduce((bytes, part) => bytes + part.length, 0)
    if (!isWhole) await file.writeFile(Buffer.concat(parts).subarray(bytesWritten))
  } finally {
    await file.close()
  }
}

export interface TextChange {
  path: string
  before: string
  after: string
  /** The file keeps its time. */
  isMinor?: boolean
}

/**
 * Changes all of these texts or none: when one can't be written, those before it get their old text back. False when
 * another program has changed one since it was read. It stops after each text that is prepared, so that others may run;
 * the texts themselves then change in one go.
 */
export function* changeFilesAtomic(changes: TextChange[]): Generator<undefined, boolean> {
  const steps = changes.map((change) => {
    const file = fileBehind(change.path)
    return { ...change, file, temporary: temporaryName(file) }
  })
  const changed: typeof steps = []
  let current = ''
  try {
    // A full disk shows here, before anything has changed.
    for (const { file, temporary, after } of steps) {
      current = file
      writeWithMode(temporary, after, modeFor(file))
      yield
    }
    if (steps.some(({ file, before }) => readFileSync(file, 'utf8') !== before)) return false
    for (const step of steps) {
      current = step.file
      changed.push(step)
      const { mtimeMs } = statSync(step.file)
      moveOver(step.temporary, step.file)
      // A little later: whoever keeps what a file says goes by its time.
      if (step.isMinor) setModified(step.file, Math.floor(mtimeMs) + 2)
    }
    return true
  } catch (error) {
    for (const { file, before } of changed) takeBack(file, before)
    throw notSaved(current, error)
  } finally {
    for (const { temporary } of steps) removeQuietly(temporary)
  }
}

function takeBack(file: string, before: string): void {
  try {
    if (readFileSync(file, 'utf8') !== before) replaceWhole(file, before)
  } catch (error) {
    console.error(`[files] ${file} can't be changed back:`, error)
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

function replaceWhole(
  path: string,
  content: string | Uint8Array,
  mode = modeFor(path),
  modifiedAt?: number,
): void {
  makeFolderOf(path)
  const temporary = temporaryName(path)
  try {
    writeWithMode(temporary, content, mode)
    if (modifiedAt !== undefined) setModified(temporary, modifiedAt)
    try {
      renameSync(temporary, path)
    } catch (error) {
      throwUnlessRefused(error)
      writeWithMode(path, content, mode)
      if (modifiedAt !== undefined) setModified(path, modifiedAt)
    }
  } finally {
    removeQuietly(temporary)
  }
}

/** Who may read a file is the user's choice. What is new in the data folder is for nobody else on this machine. */
function modeFor(path: string): number | undefined {
  const known = statSync(path, { throwIfNoEntry: false })
  if (known) return known.mode & 0o777
  return isOurs(path) ? OWNER_ONLY : undefined
}

function makeFolderOf(path: string): void {
  mkdirSync(dirname(path), { recursive: true, mode: isOurs(path) ? 0o700 : undefined })
}

const isOurs = (path: string) => path.startsWith(dataPath())

function writeWithMode(path: string, content: string | Uint8Array, mode: number | undefined): void {
  writeFileSync(path, content, { mode })
  setMode(path, mode)
}

/** The system cuts down the mode that a new file asks for, and a disk of another system may know none. */
function setMode(path: string, mode: number | undefined): void {
  if (mode === undefined) return
  try {
    chmodSync(path, mode)
  } catch {}
}

/** The content counts for more than its time. */
function setModified(path: string, at: number): void {
  try {
    utimesSync(path, at / 1000, at / 1000)
  } catch {}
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
