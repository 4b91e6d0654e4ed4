import { chmodSync, copyFileSync, cpSync, existsSync, renameSync, rmSync } from 'node:fs'

/** Replaces a program; a process that runs the old one goes on with it. */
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

/** Replaces a folder by a copy of another one, links as they are. */
export function copyDirAtomic(from: string, to: string): void {
  const temporary = `${to}.tmp-${process.pid}`
  const previous = `${to}.old-${process.pid}`
  remove(temporary)
  copy(from, temporary)
  try {
    if (existsSync(to)) renameSync(to, previous)
    renameSync(temporary, to)
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code !== 'EPERM' && code !== 'EACCES') throw error
    // macOS guards installed applications against being moved, but lets their content be replaced.
    console.warn(`[backend] rename refused (${code}) — replacing ${to} in place`)
    remove(to)
    copy(from, to)
    remove(temporary)
  }
  remove(previous)
}

function copy(from: string, to: string): void {
  cpSync(from, to, { recursive: true, verbatimSymlinks: true })
}

function remove(folder: string): void {
  rmSync(folder, { recursive: true, force: true })
}
