// The thread that reads and changes the folders of workspaces. They can have tens of thousands of files, which would block the core.

import { answerCalls } from '../../foundation/thread-calls.ts'
import { snapshotOfAdoption } from './adoption-snapshot.ts'
import { deleteFolder } from './delete-folder.ts'
import { upgradeSnapshot } from './earlier-snapshot.ts'
import { fileDiffs } from './file-diffs.ts'
import { copyFolder } from './private-copy.ts'
import { takeBackInterrupted } from './replace-entries.ts'
import { diffSnapshot } from './snapshot-diff.ts'
import { takeSnapshot } from './snapshots.ts'
import { adoptRun, redoRun, undoRun } from './undo-and-adopt.ts'

const calls = {
  takeSnapshot,
  upgradeSnapshot,
  diffSnapshot,
  undoRun,
  redoRun,
  adoptRun,
  snapshotOfAdoption,
  takeBackInterrupted,
  fileDiffs,
  copyFolder,
  deleteFolder,
}

export type FolderCalls = typeof calls

answerCalls<FolderCalls>(calls)
