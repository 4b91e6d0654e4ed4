// Undoing a run, taking the undo back, and adopting the changes of a private copy. Callers hold the workspace's lock.

import type { AdoptionAnswer, AskFirst } from '../../shared/contract/workspaces.ts'
import { lastingWork } from '../foundation/running-work.ts'
import type { SnapshotDiff } from './folder-thread/snapshot-diff.ts'
import { undoRecord, undosOf } from './folder-thread/snapshots.ts'
import type { Place, Replaced } from './folder-thread/undo-and-adopt.ts'
import { isFinished, isUnfinished } from './folder-thread/unfinished.ts'
import { inThread, snapshotFolder } from './in-thread.ts'
import { takeBack, takeBackIn, takeBackInterruptedChanges } from './interrupted-changes.ts'
import { newSnapshotId, type WorkFolder } from './snapshots.ts'

/**
 * Puts the folder back to how it was before a run. If the user would lose changes of their own, nothing happens but that their files
 * are returned, unless `isForced`. Files that can't be restored count as `failed`; the run can then be undone once more.
 */
export async function undoChanges(
  folder: WorkFolder,
  snapshotId: string,
  isForced = false,
): Promise<{ restored: number; failed: number } | AskFirst> {
  const record = undoRecord(snapshotFolder(folder.id, snapshotId), newSnapshotId())
  const undo = (place: Place) => inThread('undoRun', place)
  const result = await replaceFiles(undo, folder, { snapshotId, isForced, record })
  return 'done' in result ? { restored: result.done, failed: result.failed } : result
}

/**
 * Takes the undo of a run back: while the agent was at work, the user may have changed the same files, and nobody can tell these
 * changes apart. Asks first as `undoChanges` does.
 */
export async function redoChanges(
  folder: WorkFolder,
  snapshotId: string,
  isForced = false,
): Promise<{ restored: number; failed: number } | AskFirst> {
  const redo = (place: Place) => inThread('redoRun', place)
  const result = await replaceFiles(redo, folder, { snapshotId, isForced })
  return 'done' in result ? { restored: result.done, failed: result.failed } : result
}

/** Whether an undo of the run has replaced something that `redoChanges` can bring back. */
export function canRedo(workspaceId: string, snapshotId: string): boolean {
  return undosOf(snapshotFolder(workspaceId, snapshotId)).length > 0
}

/** Returns the id for the snapshot with which an adoption can be undone: that of an `earlier` attempt if it was finished. */
export function adoptionId(workspaceId: string, earlier?: string): string {
  return earlier && isFinished(snapshotFolder(workspaceId, earlier)) ? earlier : newSnapshotId()
}

/**
 * Brings what a run has changed in `copy` into the workspace, and returns what that has changed there. `snapshotId` is the run's snapshot,
 * which was taken in the copy, and `newId` is from `adoptionId`. Asks first as `undoChanges` does. If a file can't be replaced, the
 * workspace stays as it was.
 */
export async function adoptChanges(
  folder: WorkFolder,
  copy: string,
  { snapshotId, newId, isForced = false }: { snapshotId: string; newId: string; isForced?: boolean },
): Promise<Omit<SnapshotDiff, 'partial'> | AdoptionAnswer> {
  const record = snapshotFolder(folder.id, newId)
  if (!isFinished(record)) {
    const adopt = (place: Place) => inThread('adoptRun', copy, place)
    const result = await replaceFiles(adopt, folder, { snapshotId, isForced, record })
    if ('needsConfirm' in result) return result
    const { failed, inTheWay } = result
    if (inTheWay) return { applied: 0, failed, inTheWay }
  }
  return inThread('snapshotOfAdoption', record, snapshotFolder(folder.id, snapshotId))
}

/** `record` is the folder in which the replaced files are kept. */
async function replaceFiles(
  replace: (place: Place) => Promise<Replaced>,
  { id, path }: WorkFolder,
  {
    snapshotId,
    isForced,
    record = snapshotFolder(id, `${newSnapshotId()}-replaced`),
  }: { snapshotId: string; isForced: boolean; record?: string },
): Promise<Extract<Replaced, { done: number }> | AskFirst> {
  await takeBackInterruptedChanges()
  await takeBackIn(id, [])
  const place = { root: path, snapshot: snapshotFolder(id, snapshotId), record, isForced }
  const replaced = await lastingWork('folder', async () => {
    let told: string[] = []
    try {
      const result = await replace(place)
      if ('done' in result && result.inTheWay) told = result.inTheWay
      return result
    } finally {
      // The thread may also have ended on the way, for instance for lack of memory. Then everything is put back at once, too.
      if (isUnfinished(record)) await takeBack(record, told)
    }
  })
  return 'done' in replaced ? replaced : { needsConfirm: true, changedSince: replaced.changedSince }
}
