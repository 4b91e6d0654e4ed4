// Brings a snapshot of an earlier version into the form that this one reads. It holds nothing but files, under their own paths, and what
// the run has changed stands on its card alone.

import { lstatSync, readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import type { RunChange } from '../../../shared/contract/bot-chat.ts'
import { isRecord, number, parsedJson, record } from '../../../shared/untrusted.ts'
import { entryInside } from './entries.ts'
import { type FoundChange, storeChanges, withHash } from './snapshot-diff.ts'
import { type KeptEntry, MANIFEST, writeManifest } from './snapshots.ts'

/** Where the copies of the files were. */
export const EARLIER_COPIES = 'files'
const COPIES = '0'

export function upgradeSnapshot(root: string, snapshot: string, shown: RunChange[], endedAt: number): void {
  const { files, at } = record(parsedJson(readFileSync(join(snapshot, MANIFEST), 'utf8')))
  // Otherwise, only the last step is missing.
  if (isRecord(files)) {
    const changes = shown.filter(({ path }) => !path.split('/').includes('..'))
    const entries = new Map(
      Object.entries(files).map(([path, file]) => [path, entryOf(snapshot, path, file)]),
    )
    for (const { path, kind } of changes) {
      // Without a copy, an undo must not take the file for a new one, which it would delete.
      if (kind !== 'added' && !entries.has(path)) entries.set(path, { kind: 'other' })
    }
    const found = changes.map(({ path, kind }): FoundChange => {
      const now = kind === 'deleted' ? null : entryInside(root, path)
      // What the run has left there is gone, which only the user can have done.
      if (!now && kind !== 'deleted') return { path, after: null, isLater: true }
      return { path, after: now && withHash(now, join(root, path)) }
    })
    storeChanges(root, snapshot, found, endedAt)
    writeManifest(snapshot, {
      at: number(at),
      root,
      mostFiles: entries.size,
      // Links and large files are missing.
      partial: true,
      leftOut: new Set(),
      histories: new Map(),
      entries,
    })
  }
  renameSync(join(snapshot, EARLIER_COPIES), join(snapshot, COPIES))
}

function entryOf(snapshot: string, path: string, file: unknown): KeptEntry {
  const { size, mtimeMs } = record(file)
  const copy = lstatSync(join(snapshot, EARLIER_COPIES, path), { throwIfNoEntry: false })
  if (!copy) return { kind: 'other' }
  const times = { mtimeMs: number(mtimeMs), ctimeMs: 0 }
  return { kind: 'file', size: number(size), ...times, mode: copy.mode & 0o777, copy: `${COPIES}/${path}` }
}
