// Private copies of a workspace, in which several agents do the same task side by side.

import { existsSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Workspace } from '../../shared/contract/workspaces.ts'
import { cardOf, updateRun } from '../chat/run-cards.ts'
import { foldersIn } from '../foundation/read-folder.ts'
import { deleteQuietly, inThread } from './in-thread.ts'

const KEPT_MS = 48 * 60 * 60_000

function copiesFolder(...parts: string[]): string {
  return join(homedir(), 'Library', 'Application Support', 'Ombrel', 'workspace-copies', ...parts)
}

export function isCopy(path: string): boolean {
  return path.startsWith(copiesFolder(''))
}

/** Copies the folder for a run, and returns the copy's path. Throws if the folder is too large. */
export async function createCopy(
  { id, path }: Pick<Workspace, 'id' | 'path'>,
  runId: string,
): Promise<string> {
  const copy = copiesFolder(id, runId)
  await inThread('copyFolder', path, copy)
  return copy
}

export function copyExists(path: string): boolean {
  return existsSync(path)
}

export function removeCopy(workspaceId: string, runId: string): Promise<void> {
  return deleteQuietly(copiesFolder(workspaceId, runId))
}

/** Deletes the copies that are older than two days, if no agent works there any more. The cards of their runs then no longer offer to adopt them. */
export async function pruneCopies(): Promise<void> {
  for (const workspace of foldersIn(copiesFolder())) {
    for (const run of foldersIn(copiesFolder(workspace))) {
      const copy = copiesFolder(workspace, run)
      const modified = statSync(copy, { throwIfNoEntry: false })?.mtimeMs ?? 0
      const card = await cardOf(run)
      if (Date.now() - modified <= KEPT_MS || card?.state === 'running') continue
      await deleteQuietly(copy)
      if (card?.copy && !card.copy.adopted) await updateRun(run, { copy: { ...card.copy, missing: true } })
    }
  }
}
