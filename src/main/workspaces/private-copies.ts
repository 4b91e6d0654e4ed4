// Private copies of a workspace, in which several agents do the same task side by side.

import { existsSync, renameSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Workspace } from '../../shared/contract/workspaces.ts'
import { cardOf, updateRun } from '../chat/run-cards.ts'
import { foldersIn } from '../foundation/read-folder.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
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
  return deleteCopy(copiesFolder(workspaceId, runId))
}

/** Added to the name of a copy that is being deleted. What an end of Ombrel leaves of it is then never taken for a whole copy. */
const DELETED = '.deleted'

async function deleteCopy(copy: string): Promise<void> {
  const own = tryOrLog(`[workspaces] ${copy} is deleted in its place`, () => {
    renameSync(copy, copy + DELETED)
    return copy + DELETED
  })
  await deleteQuietly(own ?? copy)
}

/** Deletes the copies that are older than two days, if no agent works there any more. The cards of their runs then no longer offer to adopt them. */
export async function pruneCopies(): Promise<void> {
  for (const workspace of foldersIn(copiesFolder())) {
    for (const run of foldersIn(copiesFolder(workspace))) {
      const copy = copiesFolder(workspace, run)
      if (run.endsWith(DELETED)) {
        await deleteQuietly(copy)
        continue
      }
      const modified = statSync(copy, { throwIfNoEntry: false })?.mtimeMs ?? 0
      const card = await cardOf(run)
      if (Date.now() - modified <= KEPT_MS || card?.state === 'running') continue
      await deleteCopy(copy)
      if (card?.copy && !card.copy.adopted) await updateRun(run, { copy: { ...card.copy, missing: true } })
    }
  }
}
