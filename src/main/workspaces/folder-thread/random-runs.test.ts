import fs, { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ignoringCase } from '../../../testing/ignore-case.ts'
import { killAt, meanwhileAt } from '../../../testing/kill-at.ts'
import { watchFlushes } from '../../../testing/power-cut.ts'
import {
  attempt,
  chance,
  contentOf,
  editFile,
  fillFolder,
  pathsIn,
  workIn,
} from '../../../testing/random-folder.ts'
import { snapshotOfAdoption } from './adoption-snapshot.ts'
import { deleteFolder } from './delete-folder.ts'
import { isReachable } from './entries.ts'
import { copyFolder } from './private-copy.ts'
import { takeBackInterrupted } from './replace-entries.ts'
import { diffSnapshot } from './snapshot-diff.ts'
import { takeSnapshot, undoRecord } from './snapshots.ts'
import { adoptRun, redoRun, undoRun } from './undo-and-adopt.ts'
import { isFinished } from './unfinished.ts'

/** `RANDOM_RUNS=2000 npx vitest run --project unit random-runs` tries more folders. */
const RUNS = Number(process.env.RANDOM_RUNS ?? 100)
vi.setConfig({ testTimeout: 60_000 + RUNS * 500 })
const FIRST = Number(process.env.FIRST_RUN ?? 1)

let home: string
let root: string
let outside: string
const snapshots = () => join(home, 'snapshots')

function prepare(): void {
  home = realpathSync(mkdtempSync(join(tmpdir(), 'ombrel-runs-')))
  root = join(home, 'root')
  outside = join(home, 'outside')
  mkdirSync(root)
  mkdirSync(join(outside, 'a'), { recursive: true })
  writeFileSync(join(outside, 'file'), 'mine')
  writeFileSync(join(outside, 'a', 'b.txt'), 'mine too')
}

beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue())
afterEach(() => deleteFolder(home))

let last = 0
const newId = () => `${(++last + 10_000).toString(36)}-abcdef`
function place(id: string, isForced = false) {
  const snapshot = join(snapshots(), id)
  return { root, snapshot, record: undoRecord(snapshot, newId()), isForced }
}
const redoing = (id: string) => ({ ...place(id), record: join(snapshots(), `${newId()}-replaced`) })

const contentChanged = (one: Map<string, string>, other: Map<string, string>) =>
  JSON.stringify([...one]) !== JSON.stringify([...other])
const isFolder = (what: string | undefined) => what?.startsWith('folder') === true

function snapshot(): string {
  const id = newId()
  takeSnapshot(root, { folder: snapshots(), id, mostFiles: 40_000, needed: new Set() })
  return id
}

/** Has an agent work in a folder of which a snapshot was taken. */
function oneRun(seed: number) {
  prepare()
  const random = chance(seed)
  fillFolder(root, outside, random)
  const before = contentOf(root)
  const id = snapshot()
  workIn(root, outside, random)
  const after = contentOf(root)
  diffSnapshot(root, join(snapshots(), id))
  return { random, id, before, after }
}

/** Makes a folder, and a private copy of it for an agent. */
function withCopy(seed: number) {
  prepare()
  const random = chance(seed)
  fillFolder(root, outside, random)
  const copy = join(home, 'copy')
  copyFolder(root, copy)
  return { random, copy }
}

function undoRuns(count: number): void {
  for (let seed = FIRST; seed < FIRST + count; seed++) {
    prepare()
    const random = chance(seed)
    fillFolder(root, outside, random)
    for (let run = 0; run < 2; run++) {
      const before = contentOf(root)
      const id = snapshot()
      workIn(root, outside, random)
      const after = contentOf(root)
      const { changes } = diffSnapshot(root, join(snapshots(), id))
      // The agent itself may have followed a link.
      const untouched = contentOf(outside)
      const outcome = undoRun(place(id))
      expect([seed, run, outcome]).toEqual([seed, run, { done: changes.length, failed: 0 }])
      expect([seed, run, contentOf(root)]).toEqual([seed, run, before])
      if (changes.length > 0 && random.below(2)) {
        expect([seed, run, redoRun(redoing(id))]).toMatchObject([seed, run, { failed: 0 }])
        expect([seed, run, contentOf(root)]).toEqual([seed, run, after])
        expect([seed, run, undoRun(place(id))]).toMatchObject([seed, run, { failed: 0 }])
        expect([seed, run, contentOf(root)]).toEqual([seed, run, before])
      }
      expect([seed, changes.length > 0]).toEqual([seed, contentChanged(before, after)])
      expect([seed, contentOf(outside)]).toEqual([seed, untouched])
      fillFolder(root, outside, random)
    }
    deleteFolder(home)
  }
}

test('undo puts a folder back to how it was, whatever an agent has done there', () => {
  undoRuns(RUNS)
  ignoringCase(() => undoRuns(RUNS / 20))
})

test(`undo asks about everything that the user has changed since, and leaves the rest of it alone`, () => {
  for (let seed = FIRST; seed < FIRST + RUNS; seed++) {
    const { random, id, before, after } = oneRun(seed)
    const mine = ['mine.txt', ...pathsIn(root)].filter(() => random.below(4) === 0)
    for (const path of mine) {
      if (path === 'mine.txt') attempt(() => writeFileSync(join(root, path), 'by the user'))
      else if (random.below(3)) editFile(join(root, path), random)
      else if (!isFolder(after.get(path))) attempt(() => rmSync(join(root, path)))
    }
    const now = contentOf(root)
    const isChanged = (path: string) => before.get(path) !== after.get(path)
    const lost = [...new Set([...after.keys(), ...now.keys()])].filter(
      (path) => isChanged(path) && now.get(path) !== after.get(path) && now.get(path) !== before.get(path),
    )
    const answer = undoRun(place(id))
    if (lost.length > 0) {
      expect([seed, answer]).toEqual([
        seed,
        {
          changedSince: expect.toSatisfy((paths: string[]) => {
            expect(paths.toSorted()).toEqual(lost.toSorted())
            return true
          }),
        },
      ])
      expect([seed, contentOf(root)]).toEqual([seed, now])
      expect(undoRun(place(id, true))).toMatchObject({ failed: 0 })
    }
    const wanted = new Map(now)
    for (const path of [...before.keys(), ...after.keys()]) {
      if (!isChanged(path)) continue
      const old = before.get(path)
      if (old) wanted.set(path, old)
      else wanted.delete(path)
    }
    expect([seed, contentOf(root)]).toEqual([seed, new Map([...wanted].toSorted())])
    deleteFolder(home)
  }
})

test('adopting a private copy makes the folder like the copy, and asks before the user loses changes', () => {
  for (let seed = FIRST; seed < FIRST + RUNS; seed++) {
    const { random, copy } = withCopy(seed)
    const inRoot = (content: Map<string, string>) =>
      new Map(
        [...content].map(([path, what]) => [
          path,
          what.replace(`link ${copy}`, `link ${root}`).replace(/^folder .*/, 'folder'),
        ]),
      )
    const before = inRoot(contentOf(copy))
    expect([seed, before]).toEqual([seed, inRoot(contentOf(root))])
    const id = newId()
    takeSnapshot(copy, { folder: snapshots(), id, mostFiles: 40_000, needed: new Set() })
    workIn(copy, outside, random)
    const after = inRoot(contentOf(copy))
    diffSnapshot(copy, join(snapshots(), id))

    for (const path of pathsIn(root)) if (random.below(6) === 0) editFile(join(root, path), random)
    const now = inRoot(contentOf(root))
    const lost = [...before.keys()].filter(
      (path) =>
        now.get(path) !== before.get(path) &&
        after.get(path) !== before.get(path) &&
        now.get(path) !== after.get(path),
    )
    const untouched = contentOf(outside)
    const asked = adoptRun(copy, place(id))
    if (lost.length > 0) {
      expect([seed, 'changedSince' in asked && asked.changedSince.toSorted()]).toEqual([
        seed,
        lost.toSorted(),
      ])
      expect([seed, inRoot(contentOf(root))]).toEqual([seed, now])
      expect(adoptRun(copy, place(id, true))).toMatchObject({ failed: 0 })
    } else expect([seed, asked]).toMatchObject([seed, { failed: 0 }])
    const wanted = new Map([...now].filter(([path]) => after.get(path) === before.get(path)))
    for (const [path, what] of after) if (what !== before.get(path)) wanted.set(path, what)
    expect([seed, inRoot(contentOf(root))]).toEqual([seed, wanted])
    expect([seed, contentOf(outside)]).toEqual([seed, untouched])
    deleteFolder(home)
  }
})

test('after a crash or a power cut at any moment of an undo, the next start puts everything back, and the undo can be done again', async () => {
  for (let seed = FIRST; seed < FIRST + RUNS / 10; seed++) {
    const { random, id, before, after } = oneRun(seed)
    for (let moment = 1; ; moment++) {
      const undo = place(id)
      const disk = await watchFlushes(home)
      const isKilled = killAt(moment, () => void undoRun(undo))
      disk.cutPower()
      if (!isKilled) break
      // The next start may be killed as well.
      killAt(1 + random.below(20), () => void takeBackInterrupted(undo.record))
      const left = takeBackInterrupted(undo.record)?.left ?? []
      expect([seed, moment, left]).toEqual([seed, moment, []])
      expect([seed, moment, contentOf(root)]).toEqual([seed, moment, after])
    }
    expect([seed, contentOf(root)]).toEqual([seed, before])
    for (let moment = 1; contentChanged(before, after); moment++) {
      const redo = redoing(id)
      if (!killAt(moment, () => void redoRun(redo))) break
      const left = takeBackInterrupted(redo.record)?.left ?? []
      expect([seed, moment, left]).toEqual([seed, moment, []])
      // Only the last step, which notes that the undo was taken back, may be missing.
      if (!isFinished(redo.record)) expect([seed, moment, contentOf(root)]).toEqual([seed, moment, before])
    }
    expect([seed, contentOf(root)]).toEqual([seed, after])
    deleteFolder(home)
  }
})

/** Those of the user, whose work goes on when Ombrel is killed. */
const { writeFileSync: write, renameSync: rename, lstatSync: look } = fs

test('what the user saves at any moment of an adoption, its taking back and its undo is still there, and nothing else is lost', () => {
  for (let seed = FIRST; seed < FIRST + RUNS; seed++) {
    const { random, copy } = withCopy(seed)
    const id = newId()
    takeSnapshot(copy, { folder: snapshots(), id, mostFiles: 40_000, needed: new Set() })
    workIn(copy, outside, random)
    const { changes } = diffSnapshot(copy, join(snapshots(), id))
    const before = contentOf(root)
    const saved = new Map<string, string>()

    function save(): void {
      const path = random.of([...changes.map((change) => change.path), ...before.keys(), 'mine.txt'])
      const place = join(root, path)
      const text = `saved by the user${'.'.repeat(saved.size)}`
      attempt(() => {
        if (!isReachable(root, path) || look(place, { throwIfNoEntry: false })?.isFile() === false) return
        if (random.below(2)) write(place, text)
        else {
          write(join(home, 'temporary'), text)
          rename(join(home, 'temporary'), place)
        }
        saved.set(path, text)
      })
    }
    const expectSaved = (when: string) => {
      const now = contentOf(root)
      for (const [path, text] of saved) {
        expect([seed, when, path, now.get(path)]).toEqual([seed, when, path, expect.stringContaining(text)])
      }
      return now
    }
    const saving = (most: number, work: () => void) =>
      meanwhileAt(1 + random.below(most), save, () => meanwhileAt(1 + random.below(most), save, work))

    const record = join(snapshots(), newId())
    const adopt = () => saving(60, () => void adoptRun(copy, { ...place(id, true), record }))
    if (random.below(2)) adopt()
    else killAt(1 + random.below(80), adopt)
    if (isFinished(record)) {
      snapshotOfAdoption(record, join(snapshots(), id))
      expectSaved('adopted')
      const undo = { root, snapshot: record, record: undoRecord(record, newId()), isForced: false }
      saving(60, () => void undoRun(undo))
      expectSaved('undone')
    } else {
      killAt(1 + random.below(40), () => saving(40, () => void takeBackInterrupted(record)))
      saving(40, () => void takeBackInterrupted(record))
      const now = expectSaved('taken back')
      // Where the user has saved a file in the place of a deleted folder, or in a new one, that stays.
      const isOfUser = (path: string) =>
        [...saved.keys()].some(
          (own) => `${path}/`.startsWith(`${own}/`) || (own.startsWith(`${path}/`) && !before.has(path)),
        )
      const others = (content: Map<string, string>) => [...content].filter(([path]) => !isOfUser(path))
      expect([seed, others(now)]).toEqual([seed, others(before)])
    }
    deleteFolder(home)
  }
})
