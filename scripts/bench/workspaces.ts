// Snapshots of a folder with 20,000 small files, and the changes of long files.

import { execFileSync } from 'node:child_process'
import { lstatSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { callThread } from '../../src/main/foundation/thread-calls.ts'
import type { FolderCalls } from '../../src/main/workspaces/folder-thread/folder-thread.ts'
import { makeOwnFolder, removeOwnFolder } from '../../src/testing/own-folder.ts'
import { type Figure, medians, timeOf } from './figure.ts'

/**
 * The thread comes from the build, while its types come from the source. The project has to be
 * built before this runs, and changes to the thread count only after a new build.
 */
const THREAD = join(import.meta.dirname, '../../dist/workspaces/folder-thread/folder-thread.cjs')
const ROUNDS = 5
/**
 * Folders times files gives the 20,000 that the names of the figures state as text, so they have
 * to change together. The same goes for `LINES`.
 */
const FOLDERS = 200
const FILES = 100
const LINES = { short: 500, long: 50_000 }

/**
 * Fills a project folder once and leaves it untouched from then on, so that every round works on
 * the same files. All copies and snapshots lie beside it in one folder, which is removed at the
 * end.
 */
export async function measureWorkspaces(): Promise<Figure[]> {
  const folder = makeOwnFolder('bench-folder')
  const path = join(folder, 'project')
  const copy = join(folder, 'copy')
  fill(path)
  const snapshots = join(folder, 'snapshots')
  // Taken ahead of the rounds as the state that `compare` looks at. Nothing in the project changes
  // after it.
  const unchanged = await snapshot(path, snapshots)
  const times = await medians(ROUNDS, {
    copy: async () => {
      // Removed outside the measured time. If the folder still existed, `cp -R` would put the
      // project inside it instead of replacing it.
      rmSync(copy, { recursive: true, force: true })
      return await timeOf(() => execFileSync('cp', ['-R', path, copy]))()
    },
    // The first snapshot of a folder. A later one shares the files that haven't changed, and is faster.
    snapshot: async () => {
      // Without this, only the first round would measure a first snapshot.
      rmSync(join(folder, 'first'), { recursive: true, force: true })
      return await timeOf(() => snapshot(path, join(folder, 'first')))()
    },
  })
  // Measured by itself, because the system goes on writing after a copy.
  const looks = await medians(ROUNDS * 3, {
    list: timeOf(() => list(path)),
    compare: timeOf(() => inThread('diffSnapshot', path, unchanged)),
  })
  const diffs = await measureDiffs(join(folder, 'texts'))
  removeOwnFolder(folder)
  return [
    {
      name: 'Snapshot of 20,000 files',
      value: times.snapshot,
      unit: 'ms',
      yardstick: { name: 'cp -R', value: times.copy },
      limit: 1.5,
    },
    {
      name: 'Compare 20,000 files that have not changed',
      value: looks.compare,
      unit: 'ms',
      yardstick: { name: 'list them with their times', value: looks.list },
      // This happens once in an agent's run, which takes minutes.
      limit: 2.5,
    },
    {
      name: 'Changes of a file with 50,000 lines',
      value: diffs.long,
      unit: 'ms',
      yardstick: { name: 'with 500 lines', value: diffs.short },
      limit: 1.5,
    },
  ]
}

/** Starts a thread for each call, as the core does. */
async function inThread<Name extends keyof FolderCalls>(name: Name, ...given: Parameters<FolderCalls[Name]>) {
  // The start of the thread is part of each measured time.
  const thread = callThread<FolderCalls>(new Worker(THREAD))
  await thread.call(name, ...given)
  thread.close()
}

/** Returns the folder of the snapshot. */
async function snapshot(path: string, folder: string): Promise<string> {
  // The limit of 40,000 leaves room for the 20,000 files. The id is also the name of the folder
  // returned below, so both must stay equal.
  await inThread('takeSnapshot', path, { folder, id: '1-a', mostFiles: 40_000, needed: new Set() })
  return join(folder, '1-a')
}

/**
 * Spreads the modules over 20 parts: modules 0, 20 and 40 all lie in `part-0`. The files of a
 * module grow from 10 lines to 109.
 */
function fill(path: string): void {
  for (let folder = 0; folder < FOLDERS; folder++) {
    const inner = join(path, `part-${folder % 20}`, `module-${folder}`)
    mkdirSync(inner, { recursive: true })
    for (let file = 0; file < FILES; file++) {
      writeFileSync(join(inner, `file-${file}.ts`), `export const value = ${file}\n`.repeat(10 + file))
    }
  }
}

/**
 * The yardstick for a comparison: it walks the whole tree and asks for the data of each entry,
 * without opening a file.
 */
function list(path: string): void {
  for (const entry of readdirSync(path, { withFileTypes: true, recursive: true })) {
    lstatSync(join(entry.parentPath, entry.name))
  }
}

/**
 * Writes two files, takes a snapshot, and writes them again with another word in every 25th line.
 * This changes 20 of 500 lines and 2,000 of 50,000, so the share of changes is the same in both.
 * The snapshots lie beside the folder, not in it, so they don't become part of what is compared.
 */
async function measureDiffs(path: string): Promise<Record<keyof typeof LINES, number>> {
  mkdirSync(path)
  const write = (word: string) => {
    for (const [name, count] of Object.entries(LINES)) {
      const lines = Array.from({ length: count }, (_, line) => (line % 25 === 0 ? word : `line ${line}`))
      writeFileSync(join(path, name), lines.join('\n'))
    }
  }
  write('before')
  const before = await snapshot(path, `${path}-snapshots`)
  write('after')
  // The keys of `LINES` are also the names of the files, so `short` and `long` have to match them.
  const open = (name: string) =>
    timeOf(() => inThread('fileDiffs', path, before, [{ path: name, kind: 'modified' }]))
  return medians(ROUNDS * 3, { short: open('short'), long: open('long') })
}
