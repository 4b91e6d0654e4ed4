// Undoing a run, and adopting the changes of a private copy. Callers hold the workspace's lock.

import type { AskFirst } from '../../shared/contract/workspaces.ts'
import { lastingWork } from '../foundation/lasting-work.ts'
import type { Replaced } from './folder-thread/undo-and-adopt.ts'
import { inThread, snapshotFolder } from './in-thread.ts'
import { takeBackInterruptedChanges } from './interrupted-changes.ts'
import { newSnapshotId, type WorkFolder } from './snapshots.ts'

/**
 * Puts the folder back to how it was before a run. If the user would lose changes of their own, nothing happens but that their files
 * are returned, unless `isForced`. Files that can't be restored count as `failed`; the run can then be undone once more.
 */
export async function undoChanges(
  { id, path }: WorkFolder,
  snapshotId: string,
  isForced = false,
): Promise<{ restored: number; failed: number } | AskFirst> {
  await takeBackInterruptedChanges()
  const place = { root: path, snapshot: snapshotFolder(id, snapshotId), record: newRecord(id), isForced }
  const replaced = await lastingWork('folder', () => inThread('undoRun', place))
  if ('done' in replaced) undoRecords.set(snapshotId, place.record)
  return 'done' in replaced ? { restored: replaced.done, failed: replaced.failed } : askFirst(replaced)
}

/** What the undos since the start have replaced, by the id of the snapshot. */
const undoRecords = new Map<string, string>()

/**
 * Takes an undo back: while the agent was at work, the user may have changed the same files, and nobody can tell these changes apart.
 * Returns the files that were left as they are, because they have changed since the undo.
 */
export async function takeUndoBack(snapshotId: string): Promise<string[]> {
  const record = undoRecords.get(snapshotId)
  if (!record) throw new Error("That can't be taken back any more.")
  const taken = await lastingWork('folder', () => inThread('takeBackFinished', record))
  undoRecords.delete(snapshotId)
  return taken?.left ?? []
}

/**
 * Takes over into the workspace what a run has changed in `copy`. `snapshotId` is the run's snapshot, which was taken in the copy.
 * Asks first as `undoChanges` does.
 */
export async function adoptChanges(
  { id, path }: WorkFolder,
  copy: string,
  snapshotId: string,
  isForced = false,
): Promise<{ applied: number; failed: number } | AskFirst> {
  await takeBackInterruptedChanges()
  const place = { root: path, snapshot: snapshotFolder(id, snapshotId), record: newRecord(id), isForced }
  const replaced = await lastingWork('folder', () => inThread('adoptRun', copy, place))
  return 'done' in replaced ? { applied: replaced.done, failed: replaced.failed } : askFirst(replaced)
}

/** Returns the folder in which the replaced files are kept. */
function newRecord(workspaceId: string): string {
  return snapshotFolder(workspaceId, `${newSnapshotId()}-replaced`)
}

function askFirst({ changedSince }: Extract<Replaced, { changedSince: string[] }>): AskFirst {
  return { needsConfirm: true, changedSince }
}
