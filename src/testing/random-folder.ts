// Folders with files as people and programs make them, and changes as agents and users make them there. A seed always gives the same.

import {
  appendFileSync,
  chmodSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { random } from './random.ts'

export interface Chance {
  /** Returns a whole number from 0 to `limit` - 1. */
  below(limit: number): number
  of<Item>(items: readonly Item[]): Item
}

export function chance(seed: number): Chance {
  const below = random(seed)
  return { below, of: (items) => items[below(items.length)]! }
}

const NAMES = [
  'a',
  'A',
  'b.txt',
  'B.TXT',
  'notes.md',
  'Notes.md',
  'src',
  'Src',
  'build',
  'out',
  'dist',
  'Library',
  '.env',
  'é',
  'e\u0301',
  '会议记录.md',
  '🙂',
  ' first',
  'last ',
  'two\nlines',
  'a:b',
  'a\\b',
  '-rf',
  '*',
  '..x',
  '...',
  '%2e',
  '__proto__',
  'constructor',
  'toString',
  'manifest.json',
  'unfinished.json',
  'x'.repeat(250),
  '$HOME',
  "it's",
  '"',
]
const TEXTS = [
  '',
  'a',
  'a\n',
  'a\r\nb\r\n',
  'a\rb',
  '\ufeffa\nb',
  'a\0b',
  'long line '.repeat(9000),
  '\n\n\n',
  'ä'.normalize('NFD'),
]
const MODES = [0o644, 0o644, 0o755, 0o600, 0o444]
const FOLDER_MODES = [0o755, 0o700, 0o555]
const HUGE_BYTES = 50 * 1024 * 1024 + 1

/** Fills a folder. Some links lead to `outside`, which nobody may change through them. */
export function fillFolder(root: string, outside: string, random: Chance): void {
  for (let count = random.below(14); count >= 0; count--) add(root, outside, random)
}

function add(root: string, outside: string, random: Chance): void {
  const path = join(root, ...Array.from({ length: 1 + random.below(3) }, () => random.of(NAMES)))
  attempt(() => {
    if (!lstatSync(dirname(path), { throwIfNoEntry: false })) mkdirSync(dirname(path), { recursive: true })
    if (dirname(path) !== root && !isRealFolder(root, dirname(path))) return
    const kind = random.below(10)
    if (kind === 0) mkdirSync(path, random.of(FOLDER_MODES))
    else if (kind < 3)
      symlinkSync(
        random.of(['nowhere', '../a', '.', outside, join(outside, 'file'), root, join(root, 'a')]),
        path,
      )
    else {
      writeFileSync(path, random.of(TEXTS) + random.below(3), { flag: 'wx' })
      if (random.below(400) === 0) truncateSync(path, HUGE_BYTES)
      chmodSync(path, random.of(MODES))
    }
  })
}

function isRealFolder(root: string, folder: string): boolean {
  if (folder === root) return true
  return (
    lstatSync(folder, { throwIfNoEntry: false })?.isDirectory() === true &&
    isRealFolder(root, dirname(folder))
  )
}

/** Changes a folder as an agent may do it, with all its commands. */
export function workIn(root: string, outside: string, random: Chance): void {
  for (let count = random.below(8); count >= 0; count--) attempt(() => workOnce(root, outside, random))
}

function workOnce(root: string, outside: string, random: Chance): void {
  const path = join(root, random.of([...pathsIn(root), 'new']))
  const other = join(root, random.of([...pathsIn(root), 'other']), random.of(NAMES))
  const isFile = lstatSync(path, { throwIfNoEntry: false })?.isFile()
  const changes = [
    () => add(root, outside, random),
    () => add(root, outside, random),
    () => remove(path),
    () => renameSync(path, join(dirname(path), random.of(NAMES))),
    () => renameSync(path, join(dirname(path), random.of(NAMES))),
    () => isRealFolder(root, dirname(other)) && renameSync(path, other),
    () => replaceWith((place) => symlinkSync(random.of([outside, '..', 'a']), place)),
    () => replaceWith((place) => writeFileSync(place, 'in its place')),
    () => replaceWith((place) => mkdirSync(place)),
    () => chmodSync(path, random.of(isFile ? [...MODES, 0o000] : FOLDER_MODES)),
    () => editFile(path, random),
    () => editFile(path, random),
  ]
  random.of(changes)()

  function replaceWith(make: (place: string) => void): void {
    remove(path)
    make(path)
  }
}

const remove = (path: string) => rmSync(path, { recursive: true, force: true })

/** Changes the content of a file, unless it is closed. The size or the time may stay as they were. */
export function editFile(path: string, random: Chance): void {
  attempt(() => edit(path, random))
}

function edit(path: string, random: Chance): void {
  const stats = lstatSync(path, { throwIfNoEntry: false })
  if (!stats?.isFile()) return
  const content = stats.size > 1_000_000 ? '' : readFileSync(path, 'latin1')
  if (random.below(2)) appendFileSync(path, `more ${random.below(9)}`)
  else writeFileSync(path, content.replaceAll('a', 'o').replaceAll('\r\n', '\n'))
  if (random.below(3) === 0) utimesSync(path, stats.atimeMs / 1000, stats.mtimeMs / 1000)
}

/** Does nothing if the name is taken, the folder is gone, or its permissions forbid the change. */
export function attempt(change: () => unknown): void {
  try {
    change()
  } catch {}
}

/** Returns the paths of everything in a folder, without following links. */
export function pathsIn(root: string): string[] {
  return [...contentOf(root).keys()]
}

/** Returns what lies at each path of a folder. */
export function contentOf(root: string): Map<string, string> {
  const found = new Map<string, string>()
  const folders = ['']
  for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
    for (const name of readdirSync(join(root, folder)).toSorted()) {
      const path = folder ? `${folder}/${name}` : name
      const stats = lstatSync(`${root}/${path}`)
      if (stats.isDirectory()) folders.push(path)
      found.set(path, described(`${root}/${path}`, stats))
    }
  }
  return found
}

function described(path: string, stats: ReturnType<typeof lstatSync>): string {
  if (stats!.isDirectory()) return `folder ${(Number(stats!.mode) & 0o777).toString(8)}`
  if (stats!.isSymbolicLink()) return `link ${readlinkSync(path)}`
  const mode = Number(stats!.mode) & 0o777
  if (mode === 0) chmodSync(path, 0o400)
  const content = stats!.size > 1_000_000 ? `${stats!.size} bytes` : readFileSync(path, 'latin1')
  if (mode === 0) chmodSync(path, mode)
  return `file ${mode.toString(8)} ${content}`
}
