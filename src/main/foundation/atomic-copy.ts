import { chmodSync, copyFileSync, cpSync, existsSync, renameSync, rmSync } from 'node:fs'

/** Replaces a program file in one step. A process that is running the old program is not disturbed. */
export function copyFileAtomic(from: string, to: string): void {
  const temporary = `${to}.tmp-${process.pid}`
  try {
    copyFileSync(from, temporary)
    chmodSync(temporary, 0o755)
    renameSync(temporary, to)
  } finally {
    rmSync(temporary, { force: true })
  }
}

/** Replaces a folder with a copy of another one. Links are copied as links. */
export function copyDirAtomic(from: string, to: string): void {
  const temporary = `${to}.tmp-${process.pid}`
  remove(temporary)
  try {
    copy(from, temporary)
    moveOver(temporary, to)
  } finally {
    remove(temporary)
  }
}

function moveOver(finished: string, to: string): void {
  const previous = `${to}.old-${process.pid}`
  try {
    if (existsSync(to)) renameSync(to, previous)
    renameSync(finished, to)
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code !== 'EPERM' && code !== 'EACCES') throw error
    // macOS guards installed applications against being moved, but lets their content be replaced.
    console.warn(`[backend] rename refused (${code}) — replacing ${to} in place`)
    remove(to)
    copy(finished, to)
  }
  remove(previous)
}

function copy(from: string, to: string): void {
  cpSync(from, to, { recursive: true, verbatimSymlinks: true })
}

function remove(folder: string): void {
  rmSync(folder, { recursive: true, force: true })
}
