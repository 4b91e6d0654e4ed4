// Brings what a run has changed in a private copy into the user's folder. From then on, it is a run like any other,
// which can be undone.

import type { AgentRun } from '../../../shared/contract/bot-chat.ts'
import type { AdoptionAnswer, Workspace } from '../../../shared/contract/workspaces.ts'
import { runError } from '../../../shared/run-errors.ts'
import { cardOf, updateRun } from '../../chat/run-cards.ts'
import { adoptChanges, adoptionId } from '../../workspaces/apply-changes.ts'
import { copyExists, removeCopy } from '../../workspaces/private-copies.ts'
import { snapshotExists } from '../../workspaces/snapshots.ts'
import { recordWorkspaceRun } from '../../workspaces/workspaces.ts'
import { quietly } from '../quietly.ts'
import { folderOf, lockForClick } from './undo-run.ts'

type Copy = NonNullable<AgentRun['copy']>

/** If the user would lose changes of their own, nothing happens unless `isForced`: their files are returned instead. */
export async function adoptRun(runId: string, isForced = false): Promise<AdoptionAnswer> {
  const workspace = folderOf(await adoptableCard(runId))
  if (workspace.level === 'read') throw runError('read_only')
  const release = await lockForClick(workspace)
  try {
    // Meanwhile, a second click may have done the same.
    return await adopt(await adoptableCard(runId), workspace, isForced)
  } finally {
    release()
  }
}

async function adoptableCard(runId: string): Promise<AgentRun & { copy: Copy }> {
  const run = await cardOf(runId)
  const { workspace, copy, changes, state } = run ?? {}
  if (!run || !workspace || !copy || copy.adopted || !changes?.length || state === 'running') {
    throw runError('nothing_to_adopt')
  }
  return { ...run, copy }
}

async function adopt(
  run: AgentRun & { copy: Copy },
  workspace: Workspace,
  isForced: boolean,
): Promise<AdoptionAnswer> {
  const { id, copy, snapshotId } = run
  const isThere = copyExists(copy.path) && snapshotId && snapshotExists(workspace.id, snapshotId)
  if (!isThere) return refuse(runError('copy_gone'))

  const newId = adoptionId(workspace.id, copy.adoptingSince)
  // If Ombrel ends in the middle, the next start finishes what was begun.
  await updateRun(id, { copy: { ...copy, adoptingSince: newId } })
  const result = await adoptChanges(workspace, copy.path, { snapshotId, newId, isForced }).catch(refuse)
  if (!('changes' in result)) {
    await updateRun(id, { copy: { ...copy, adoptingSince: undefined } })
    return result
  }
  const { changes, count, truncated } = result
  await updateRun(id, {
    copy: { path: copy.path, adopted: true },
    snapshotId: newId,
    noUndo: false,
    changes,
    changesTruncated: truncated,
    undone: false,
  })
  quietly(() => recordWorkspaceRun(workspace.id, { agent: run.agent, changed: count }))
  void removeCopy(workspace.id, id)
  return { applied: count, failed: 0 }

  async function refuse(error: Error): Promise<never> {
    const isGone = error.message === runError('copy_gone').message
    await updateRun(id, { copy: { ...copy, adoptingSince: undefined, ...(isGone && { missing: true }) } })
    throw error
  }
}
