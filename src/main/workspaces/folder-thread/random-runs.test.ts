import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { chance, contentOf, editFile, fillFolder, pathsIn, workIn } from '../../../testing/random-folder.ts'
import { diffSnapshot } from './snapshot-diff.ts'
import { takeSnapshot } from './snapshots.ts'
import { undoRun } from './undo-and-adopt.ts'

const RUNS = Number(process.env.RANDOM_RUNS ?? 150)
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
afterEach(() => rmSync(home, { recursive: true, force: true }))

let last = 0
const newId = () => `${(++last + 10_000).toString(36)}-abcdef`
const place = (id: string, isForced = false) => ({
  root,
  snapshot: join(snapshots(), id),
  record: join(snapshots(), `${newId()}-replaced`),
  isForced,
})

function snapshot(): string {
  const id = newId()
  takeSnapshot(root, { folder: snapshots(), id, mostFiles: 40_000, needed: new Set() })
  return id
}

test(`undo puts a folder back to how it was, whatever an agent has done there`, () => {
  for (let seed = FIRST; seed < FIRST + RUNS; seed++) {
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
      expect([seed, changes.length > 0]).toEqual([
        seed,
        JSON.stringify([...after]) !== JSON.stringify([...before]),
      ])
      expect([seed, contentOf(outside)]).toEqual([seed, untouched])
      workIn(root, outside, random)
    }
    rmSync(home, { recursive: true, force: true })
  }
})

test(`undo asks about everything that the user has changed since, and leaves the rest of it alone`, () => {
  for (let seed = FIRST; seed < FIRST + RUNS; seed++) {
    prepare()
    const random = chance(seed)
    fillFolder(root, outside, random)
    const before = contentOf(root)
    const id = snapshot()
    workIn(root, outside, random)
    const after = contentOf(root)
    diffSnapshot(root, join(snapshots(), id))
    const mine = ['mine.txt', ...pathsIn(root)].filter(() => random.below(4) === 0)
    for (const path of mine) {
      if (path === 'mine.txt') writeFileSync(join(root, path), 'by the user')
      else if (random.below(3)) editFile(join(root, path), random)
      else if (after.get(path) !== 'folder') rmSync(join(root, path))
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
    rmSync(home, { recursive: true, force: true })
  }
})
