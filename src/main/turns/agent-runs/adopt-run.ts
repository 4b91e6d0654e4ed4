// Brings what a run has changed in a private copy into the user's folder. From then on, it is a run like any other,
// which can be undone.

import type { AgentRun } from '../../../shared/contract/bot-chat.ts'
import type { AskFirst, Workspace } from '../../../shared/contract/workspaces.ts'
import { runError } from '../../../shared/run-errors.ts'
import { cardOf, updateRun } from '../../chat/run-cards.ts'
import { adoptChanges, undoChanges } from '../../workspaces/apply-changes.ts'
import { copyExists, removeCopy } from '../../workspaces/private-copies.ts'
import { diffSnapshot, snapshotExists, takeSnapshot } from '../../workspaces/snapshots.ts'
import { recordWorkspaceRun } from '../../workspaces/workspaces.ts'
import { quietly } from '../quietly.ts'
import { folderOf, lockForClick } from './undo-run.ts'
import { undoableSnapshots } from './work-in-folder.ts'

type Adopted = { applied: number; failed: number } | AskFirst
type Copy = NonNullable<AgentRun['copy']>

/** If the user would lose changes of their own, nothing happens unless `isForced`: their files are returned instead. */
export async function adoptRun(runId: string, isForced = false): Promise<Adopted> {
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
): Promise<Adopted> {
  const { id, copy, snapshotId } = run
  if (!copyExists(copy.path) || !snapshotId || !snapshotExists(workspace.id, snapshotId)) {
    await updateRun(id, { copy: { ...copy, missing: true } })
    throw runError('copy_gone')
  }

  const before = await snapshotBefore(copy, workspace)
  // If Ombrel ends in the middle, the next attempt still knows how the folder was before.
  await updateRun(id, { copy: { ...copy, adoptingSince: before.id } })
  const result = await adoptChanges(workspace, copy.path, snapshotId, isForced)
  if ('needsConfirm' in result) {
    await updateRun(id, { copy: { ...copy, adoptingSince: undefined } })
    return result
  }
  if (result.failed > 0) {
    // A folder with half of the changes would help nobody. The copy stays, so that the user can try again.
    await undoChanges(workspace, before.id, true)
    await updateRun(id, { copy: { ...copy, adoptingSince: undefined } })
    return { applied: 0, failed: result.failed }
  }

  const { changes, count, truncated } = await diffSnapshot(workspace, before.id)
  await updateRun(id, {
    copy: { path: copy.path, adopted: true },
    snapshotId: before.id,
    noUndo: before.partial,
    changes,
    changesTruncated: truncated,
    undone: false,
  })
  quietly(() => recordWorkspaceRun(workspace.id, { agent: run.agent, changed: count }))
  void removeCopy(workspace.id, id)
  return result
}

/** Returns the snapshot with which the adoption can be undone. An earlier attempt may have taken it. */
async function snapshotBefore(
  { adoptingSince }: Copy,
  workspace: Workspace,
): Promise<{ id: string; partial: boolean }> {
  if (adoptingSince && snapshotExists(workspace.id, adoptingSince)) {
    return { id: adoptingSince, partial: false }
  }
  return takeSnapshot(workspace, await undoableSnapshots(workspace.id))
}
