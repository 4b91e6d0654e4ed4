// Copies programs to where an earlier version of them may be running. The long part, the copying itself, doesn't hold up the core.

import { chmodSync, cpSync, existsSync, renameSync, rmSync } from 'node:fs'
import { copyFile, cp, rm } from 'node:fs/promises'

const WITH_LINKS = { recursive: true, verbatimSymlinks: true }
const WHOLE = { recursive: true, force: true }

/** Replaces a program file in one step. A process that is running the old program is not disturbed. */
export async function copyFileAtomic(from: string, to: string): Promise<void> {
  const temporary = `${to}.tmp-${process.pid}`
  try {
    await copyFile(from, temporary)
    chmodSync(temporary, 0o755)
    renameSync(temporary, to)
  } finally {
    rmSync(temporary, { force: true })
  }
}

/** Replaces a folder with a copy of another one. Links are copied as links. */
export async function copyDirAtomic(from: string, to: string): Promise<void> {
  const temporary = `${to}.tmp-${process.pid}`
  const previous = `${to}.old-${process.pid}`
  await rm(temporary, WHOLE)
  try {
    await cp(from, temporary, WITH_LINKS)
    moveOver(temporary, to, previous)
    await rm(previous, WHOLE)
  } finally {
    await rm(temporary, WHOLE)
  }
}

/** Doesn't wait for anything, since a quit in the middle would leave an incomplete folder. */
function moveOver(finished: string, to: string, previous: string): void {
  try {
    if (existsSync(to)) renameSync(to, previous)
    renameSync(finished, to)
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code !== 'EPERM' && code !== 'EACCES') throw error
    // macOS guards installed applications against being moved, but lets their content be replaced.
    console.warn(`[backend] rename refused (${code}) — replacing ${to} in place`)
    rmSync(to, WHOLE)
    cpSync(finished, to, WITH_LINKS)
  }
}
