import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { mkdir, rename, rm, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'

// Folders that other software guards or synchronises may refuse renames and still allow writes.
const RENAME_REFUSED = new Set(['EPERM', 'EACCES'])

let seq = 0
let renameRefusedSaid = false

/** Replaces a file whole: a reader sees the old text or the new one, and a crash leaves the old one. */
export async function writeFileAtomic(path: string, text: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  const temporary = temporaryName(path)
  try {
    await writeFile(temporary, text)
    await rename(temporary, path).catch((error) => {
      throwUnlessRefused(error)
      return writeFile(path, text)
    })
  } finally {
    await rm(temporary, { force: true }).catch(() => {})
  }
}

/** @awaited */
export async function writeJsonAtomic(path: string, value: unknown): Promise<void> {
  await writeFileAtomic(path, JSON.stringify(value, null, 2))
}

export function writeJsonAtomicSync(path: string, value: unknown, mode?: number): void {
  writeFileAtomicSync(path, JSON.stringify(value, null, 2), mode)
}

/** For callers whose change must be on the disk before anybody else reads the file. */
export function writeFileAtomicSync(path: string, content: string | Uint8Array, mode?: number): void {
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
