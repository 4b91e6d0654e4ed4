import { lstatSync, mkdirSync, renameSync, rmdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { WorkspaceAccess } from '../../shared/contract/workspaces.ts'

const FILES = ['HANDOFF.md', 'REVIEW.md'] as const
type HandOffFile = (typeof FILES)[number]

/**
 * Writes a file for the next agent into the folder `.ombrel` of a workspace, and returns its path. Returns null if agents may only
 * read there, or if it can't be written.
 *
 * Whoever has made the project may have put links there, for example from `HANDOFF.md` to `~/.zshrc`. So nothing is written through
 * a link: a file's is replaced, and a folder's is left alone.
 */
export function writeArtifact(
  { path, level }: WorkspaceAccess,
  name: HandOffFile,
  text: string,
): string | null {
  if (level === 'read') return null
  const folder = join(path, '.ombrel')
  const file = join(folder, name)
  const unfinished = `${file}.tmp-${process.pid}`
  try {
    if (!lstatSync(folder, { throwIfNoEntry: false })) mkdirSync(folder)
    if (!lstatSync(folder).isDirectory()) return null
    rmSync(unfinished, { force: true })
    writeFileSync(unfinished, text, { flag: 'wx' })
    renameSync(unfinished, file)
    return file
  } catch (error) {
    console.warn(`[workspaces] ${file} can't be written:`, error)
    return null
  }
}

/** Removes these files when the work that they describe is undone, and their folder if nothing else is in it. */
export function removeArtifacts({ path }: WorkspaceAccess): void {
  const folder = join(path, '.ombrel')
  try {
    if (!lstatSync(folder).isDirectory()) return
    for (const name of FILES) rmSync(join(folder, name), { force: true })
    rmdirSync(folder)
  } catch {
    // There is no such folder, or the user has other files in it.
  }
}
