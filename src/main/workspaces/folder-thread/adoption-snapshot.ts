import { basename } from 'node:path'
import { entryInside } from './entries.ts'
import { replacedIn, withModeOf } from './replace-entries.ts'
import { type FoundChange, forCard, type SnapshotDiff, storeChanges } from './snapshot-diff.ts'
import { type KeptEntry, type Manifest, readManifest, writeManifest } from './snapshots.ts'
import { isFinished } from './unfinished.ts'

/**
 * Makes the record of an adoption a snapshot, with which it can be shown and undone like any run. Such a snapshot holds only what was
 * replaced: all else in the folder is the user's, who may have gone on working there. An adoption that had nothing to replace has no record.
 * `snapshot` is that of the run.
 */
export function snapshotOfAdoption(record: string, snapshot: string): Omit<SnapshotDiff, 'partial'> {
  if (!isFinished(record)) return { changes: [], count: 0, truncated: false }
  const { root, entries } = replacedIn(record)
  const changes = entries.map(({ path, left }): FoundChange => {
    return { path, after: withModeOf(entryInside(root, path), left) }
  })
  const manifest: Manifest = {
    at: Date.now(),
    root,
    mostFiles: entries.length,
    partial: true,
    leftOut: new Set(),
    histories: readManifest(snapshot)?.histories ?? new Map(),
    entries: new Map(
      entries.flatMap(({ path, before, source }): [string, KeptEntry][] => {
        if (!before) return []
        return [[path, before.kind === 'file' ? { ...before, copy: basename(source!) } : before]]
      }),
    ),
  }
  storeChanges(root, record, changes)
  writeManifest(record, manifest)
  return forCard(changes, manifest)
}
