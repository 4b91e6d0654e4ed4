// Shows what a run has changed in a folder of the user, and puts the folder back to how it was before.

import { dirname } from 'node:path'
import type { AgentRun } from '../../../shared/contract/bot-chat.ts'
import type { AskFirst, RunFileDiff, Workspace } from '../../../shared/contract/workspaces.ts'
import { inTime } from '../../../shared/in-time.ts'
import { runError } from '../../../shared/run-errors.ts'
import { cardOf, updateRun } from '../../chat/run-cards.ts'
import { canRedo, redoChanges, undoChanges } from '../../workspaces/apply-changes.ts'
import { removeArtifacts } from '../../workspaces/hand-off-file.ts'
import { workspaceOfRun } from '../../workspaces/schedule-folder.ts'
import { runDiffs, snapshotExists } from '../../workspaces/snapshots.ts'
import { acquireWorkspaceLock } from '../../workspaces/workspace-lock.ts'
import { folderExists } from '../../workspaces/workspaces.ts'

type Undone = { restored: number; failed: number } | AskFirst

/** If the user would lose changes of their own, nothing happens unless `isForced`: their files are returned instead. */
export async function undoRunChanges(runId: string, isForced = false): Promise<Undone> {
  const workspace = folderToUndo(await undoableCard(runId))
  const release = await lockForClick(workspace)
  try {
    // Meanwhile, a second click may have done the same.
    const run = await undoableCard(runId)
    if (run.undone) return { restored: 0, failed: 0 }
    if (!snapshotExists(workspace.id, run.snapshotId!)) {
      await updateRun(runId, { noUndo: true })
      throw runError('snapshot_gone')
    }
    const result = await undoChanges(workspace, run.snapshotId!, isForced)
    if ('failed' in result) {
      await updateRun(runId, { canRedo: canRedo(workspace.id, run.snapshotId!) })
      if (result.failed === 0) await markUndone(run)
      if (run.role === 'writer') removeArtifacts(workspace)
    }
    return result
  } finally {
    release()
  }
}

const PATIENCE_MS = 3000

/** Waits for another click, but not for an agent, which may work in this folder for an hour. */
export async function lockForClick({ id }: Workspace): Promise<() => void> {
  const locked = acquireWorkspaceLock(id)
  const release = await inTime(PATIENCE_MS, locked)
  if (release) return release
  void locked.then((releaseLater) => releaseLater())
  throw runError('folder_busy')
}

/** Takes an undo back. Asks first as the undo does. */
export async function redoRunChanges(runId: string, isForced = false): Promise<Undone> {
  const workspace = folderOf(await redoableCard(runId))
  const release = await lockForClick(workspace)
  try {
    // Meanwhile, a second click may have done the same.
    const { snapshotId, roundRuns = [] } = await redoableCard(runId)
    if (!canRedo(workspace.id, snapshotId!)) {
      await updateRun(runId, { canRedo: false })
      throw runError('undo_gone')
    }
    const result = await redoChanges(workspace, snapshotId!, isForced)
    if ('failed' in result) {
      // In one step, so that the card always offers one of the two: a crash in between would leave the user with neither.
      await updateRun(runId, { undone: false, canRedo: result.failed > 0 })
      for (const id of roundRuns) await updateRun(id, { undone: false })
    }
    return result
  } finally {
    release()
  }
}

async function redoableCard(runId: string): Promise<AgentRun> {
  const run = await cardOf(runId)
  if (!run?.workspace || !run.snapshotId || !run.canRedo) throw runError('undo_gone')
  return run
}

async function undoableCard(runId: string): Promise<AgentRun> {
  const run = await cardOf(runId)
  if (!run?.workspace || !run.snapshotId || !run.changes?.length || run.state === 'running') {
    throw runError('nothing_to_undo')
  }
  if (run.copy && !run.copy.adopted) throw runError('in_copy')
  return run
}

/** Returns the workspace in which a run has worked. */
export function folderOf(run: AgentRun): Workspace {
  const workspace = folderToUndo(run)
  if (!folderExists(workspace.path)) throw runError('ws_missing')
  return workspace
}

/** The agent may have deleted the whole folder. Then an undo makes it again. */
function folderToUndo({ workspace }: AgentRun): Workspace {
  const known = workspaceOfRun(workspace!)
  if (!known) throw runError('ws_gone')
  if (!folderExists(known.path) && !folderExists(dirname(known.path))) throw runError('ws_missing')
  return known
}

async function markUndone({ id, roundRuns = [] }: AgentRun): Promise<void> {
  for (const runId of [id, ...roundRuns]) {
    const run = await cardOf(runId)
    if (run && !run.undone) await updateRun(runId, { undone: true })
  }
}

/** Returns nothing for a run that has changed nothing, or whose workspace the user has removed. */
export async function runDiffForRun(runId: string): Promise<RunFileDiff[]> {
  const run = await cardOf(runId)
  const workspace = run?.workspace && workspaceOfRun(run.workspace)
  if (!workspace || !run.snapshotId || !run.changes?.length) return []
  const root = run.copy && !run.copy.adopted ? run.copy.path : workspace.path
  return runDiffs(workspace, root, run.snapshotId, run.changes)
}
