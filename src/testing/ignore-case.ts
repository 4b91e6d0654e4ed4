/*
 * Swaps functions of the shared `fs` object while a callback runs, so that a path also finds an
 * entry whose name differs only in case. Each path is rewritten, folder by folder, to the names on
 * the disk before the original function gets it. `syncBuiltinESMExports` must follow each swap, or
 * named imports from `node:fs` would keep the earlier functions.
 */
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { dirname, join } from 'node:path'

const WITH_ONE_PATH = [
  'lstatSync',
  'statSync',
  'existsSync',
  'accessSync',
  'readdirSync',
  'readlinkSync',
  'openSync',
  'readFileSync',
  'writeFileSync',
  'unlinkSync',
  'rmSync',
  'rmdirSync',
  'mkdirSync',
  'chmodSync',
  'utimesSync',
  'realpathSync',
] as const
const WITH_TWO_PATHS = ['copyFileSync', 'linkSync'] as const

/** Does some synchronous work as on the disk of a Mac, which takes "Readme" and "README" for the same name. */
export function ignoringCase(work: () => void): void {
  // Taken before patching, since a lookup through the patched functions would start further
  // lookups without end.
  const { readdirSync, realpathSync, renameSync, symlinkSync } = fs
  const names = [...WITH_ONE_PATH, ...WITH_TWO_PATHS, 'renameSync', 'symlinkSync'] as const
  const originals = Object.fromEntries(names.map((name) => [name, fs[name]]))
  const patch = (name: string, pathCount: number) => {
    const original = originals[name] as (...given: unknown[]) => unknown
    const patched = (...given: unknown[]) =>
      original(
        ...given.map((value, at) => (at < pathCount && typeof value === 'string' ? real(value) : value)),
      )
    Object.assign(fs, { [name]: patched })
  }

  /** Returns the path with the names that are on the disk. */
  function real(path: string): string {
    const parent = dirname(path)
    if (parent === path) return path
    const folder = real(parent)
    const name = path.slice(parent.length).replace(/^\//, '')
    // With "Readme" on the disk, "/a/README" becomes "/a/Readme". A name that isn't there stays as
    // given, so that new files can be made.
    return join(folder, standingName(folder, name) ?? name)
  }

  function standingName(folder: string, name: string): string | undefined {
    try {
      const standing = readdirSync(folder)
      // The exact name goes first, since a disk that distinguishes case can hold both.
      return standing.find((other) => other === name) ?? standing.find((other) => isSameName(other, name))
    } catch {
      return undefined
    }
  }

  for (const name of WITH_ONE_PATH) patch(name, 1)
  for (const name of WITH_TWO_PATHS) patch(name, 2)
  // This must follow the loops, so that `native` lands on the patched function and the original
  // keeps its own.
  Object.assign(fs.realpathSync, { native: (path: string) => realpathSync.native(real(path)) })
  Object.assign(fs, {
    // The target is only text stored in the link, so it stays as written.
    symlinkSync: (target: string, path: string) => symlinkSync(target, real(path)),
    renameSync(from: string, to: string) {
      renameSync(real(from), real(to))
      // The new name also counts where it only differs in its case.
      renameSync(real(to), join(real(dirname(to)), to.slice(dirname(to).length + 1)))
    },
  })
  syncBuiltinESMExports()
  try {
    work()
  } finally {
    Object.assign(fs, originals)
    syncBuiltinESMExports()
  }
}

const isSameName = (one: string, other: string) => folded(one) === folded(other)
const folded = (name: string) => name.normalize('NFC').toLowerCase()
