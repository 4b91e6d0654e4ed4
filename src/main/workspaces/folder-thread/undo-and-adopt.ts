// Undoes a run, or takes what a run has changed in a private copy over into the workspace. Both ask first if the user would lose
// changes of their own.

import { realpathSync } from 'node:fs'
import { join } from 'node:path'
import { type Entry, entryInside, hashOf, isNamedSo, likeName, readable } from './entries.ts'
import { movedLink } from './private-copy.ts'
import { isSame, type Purpose, type Replacement, replaceEntries } from './replace-entries.ts'
import {
  diffSnapshot,
  type Found,
  type FoundChange,
  readChanges,
  shownChanges,
  withHash,
} from './snapshot-diff.ts'
import { copyIn, type KeptEntry, type Manifest, readManifest } from './snapshots.ts'

/** `changedSince` has the paths where the user would lose something. Then nothing has been replaced. */
export type Replaced = { done: number; failed: number } | { changedSince: string[] }

const SNAPSHOT_GONE = 'The snapshot for that run is gone, so it cannot be undone.'
const FOLDER_MOVED = 'This folder has moved since, so nothing was changed.'

interface Place {
  /** The workspace's folder. */
  root: string
  /** The folder of the snapshot from before the run. */
  snapshot: string
  /** The folder for the record of what is replaced. */
  record: string
  /** The user has agreed to lose changes of their own. */
  isForced: boolean
}

export function undoRun({ root: folder, snapshot, record, isForced }: Place): Replaced {
  const root = realpathSync(folder)
  const { manifest, changes, isGuess } = openRun(root, snapshot)
  if (manifest.root !== root) throw new Error(FOLDER_MOVED)
  const steps = changes.map((change) => {
    const before = manifest.entries.get(change.path)
    return {
      path: change.path,
      wanted: before ?? null,
      source: copyOf(before, snapshot),
      expected: change.after,
      isLater: change.isLater || isGuess,
    }
  })
  return replace('undo', steps, manifest, changes, { root, record, isForced })
}

/** `snapshot` is that of the private copy. */
export function adoptRun(copyFolder: string, { root: folder, snapshot, record, isForced }: Place): Replaced {
  const copy = realpathSync(copyFolder)
  const root = realpathSync(folder)
  const { manifest, changes } = openRun(copy, snapshot)
  const steps = changes.map(({ path, after }) => {
    const wanted = entryInside(copy, path)
    // To be read, the copy may have been opened meanwhile.
    if (wanted?.kind === 'file' && after?.kind === 'file') wanted.mode = after.mode
    const before = manifest.entries.get(path)
    return {
      path,
      wanted: wanted && moved(wanted),
      source: wanted?.kind === 'file' ? readable(join(copy, path)) : undefined,
      expected: before ? withHashOf(moved(before), copyOf(before, snapshot)) : null,
    }
  })
  return replace('adoption', steps, manifest, changes, { root, record, isForced })

  function moved(entry: Entry): Entry {
    return entry.kind === 'link' ? { ...entry, target: movedLink(entry.target, copy, root) } : entry
  }
}

function openRun(root: string, snapshot: string) {
  const manifest = readManifest(snapshot)
  if (!manifest) throw new Error(SNAPSHOT_GONE)
  const known = readChanges(snapshot)
  if (!known) diffSnapshot(root, snapshot)
  return { manifest, changes: known ?? readChanges(snapshot)!, isGuess: !known }
}

interface Step extends Replacement {
  /** What lies there if nobody has changed it since. */
  expected: Found
  isLater?: boolean
}

function replace(
  purpose: Purpose,
  steps: Step[],
  manifest: Manifest,
  changes: FoundChange[],
  { root, record, isForced }: Omit<Place, 'snapshot'>,
): Replaced {
  const names = Map.groupBy(steps, ({ path }) => likeName(path))
  const left = steps.flatMap((step) => {
    // After a renaming from "Readme" to "README", the disk of a Mac also finds the file by its old name.
    const isOnlyLike = names.get(likeName(step.path))!.length > 1 && !isNamedSo(root, step.path)
    const current = isOnlyLike ? null : entryInside(root, step.path)
    const now = current && withHash(current, join(root, step.path))
    const wanted = step.wanted && withHashOf(step.wanted, step.source)
    return isSame(now, wanted) ? [] : { ...step, now }
  })
  const changedSince = left.filter(
    ({ now, expected, isLater }) =>
      isLater || (!isSame(now, expected) && (isContent(now) || isContent(expected))),
  )
  if (changedSince.length > 0 && !isForced) return { changedSince: changedSince.map(({ path }) => path) }
  const replacements = left.map(({ path, wanted, source }) => ({ path, wanted, source }))
  const failed = replacements.length > 0 ? replaceEntries(purpose, root, replacements, record).length : 0
  return { done: Math.max(0, shownChanges(changes, manifest).length - failed), failed }
}

/** A folder by itself can be made again without a loss. */
const isContent = (found: Found) => found !== null && found.kind !== 'folder'

function copyOf(entry: KeptEntry | undefined, snapshot: string): string | undefined {
  return entry?.kind === 'file' && entry.copy !== undefined ? copyIn(snapshot, entry.copy) : undefined
}

function withHashOf(entry: Entry, source: string | undefined): Found {
  return entry.kind === 'file' && source ? { ...entry, hash: hashOf(source) } : entry
}
