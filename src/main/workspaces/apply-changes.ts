// Undoing a run, taking the undo back, and adopting the changes of a private copy. Callers hold the workspace's lock.

import type { AskFirst } from '../../shared/contract/workspaces.ts'
import { lastingWork } from '../foundation/running-work.ts'
import { undoRecord, undosOf } from './folder-thread/snapshots.ts'
import type { Replaced } from './folder-thread/undo-and-adopt.ts'
import { isUnfinished } from './folder-thread/unfinished.ts'
import { inThread, snapshotFolder } from './in-thread.ts'
import { takeBack, takeBackInterruptedChanges } from './interrupted-changes.ts'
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
  const snapshot = snapshotFolder(id, snapshotId)
  const place = { root: path, snapshot, record: undoRecord(snapshot, newSnapshotId()), isForced }
  const replaced = await orTakenBack(place.record, () => inThread('undoRun', place))
  return 'done' in replaced ? { restored: replaced.done, failed: replaced.failed } : askFirst(replaced)
}

/**
 * Takes the undo of a run back: while the agent was at work, the user may have changed the same files, and nobody can tell these
 * changes apart. Asks first as `undoChanges` does.
 */
export async function redoChanges(
  { id, path }: WorkFolder,
  snapshotId: string,
  isForced = false,
): Promise<{ restored: number; failed: number } | AskFirst> {
  await takeBackInterruptedChanges()
  const place = { root: path, snapshot: snapshotFolder(id, snapshotId), record: newRecord(id), isForced }
  const replaced = await orTakenBack(place.record, () => inThread('redoRun', place))
  return 'done' in replaced ? { restored: replaced.done, failed: replaced.failed } : askFirst(replaced)
}

/** Whether an undo of the run has replaced something that `redoChanges` can bring back. */
export function canRedo(workspaceId: string, snapshotId: string): boolean {
  return undosOf(snapshotFolder(workspaceId, snapshotId)).length > 0
}

/**
 * Brings what a run has changed in `copy` into the workspace. `snapshotId` is the run's snapshot, which was taken in
 * the copy. Asks first as `undoChanges` does.
 */
export async function adoptChanges(
  { id, path }: WorkFolder,
  copy: string,
  snapshotId: string,
  isForced = false,
): Promise<{ applied: number; failed: number } | AskFirst> {
  await takeBackInterruptedChanges()
  const place = { root: path, snapshot: snapshotFolder(id, snapshotId), record: newRecord(id), isForced }
  const replaced = await orTakenBack(place.record, () => inThread('adoptRun', copy, place))
  return 'done' in replaced ? { applied: replaced.done, failed: replaced.failed } : askFirst(replaced)
}

/** If the thread ends on the way, for instance for lack of memory, everything is put back at once. */
function orTakenBack(record: string, change: () => Promise<Replaced>): Promise<Replaced> {
  return lastingWork('folder', async () => {
    try {
      return await change()
    } catch (error) {
      if (isUnfinished(record)) await takeBack(record, { isTold: true })
      throw error
    }
  })
}

/** Returns the folder in which the replaced files are kept. */
function newRecord(workspaceId: string): string {
  return snapshotFolder(workspaceId, `${newSnapshotId()}-replaced`)
}

function askFirst({ changedSince }: Extract<Replaced, { changedSince: string[] }>): AskFirst {
  return { needsConfirm: true, changedSince }
}
