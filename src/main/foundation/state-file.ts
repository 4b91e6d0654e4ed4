// Keeps the state of a module in a JSON file. Every read parses the file, so that an outside edit, another account's
// space and another home folder are seen at once, and callers never share an object. Reading and writing are
// synchronous: changes can't overlap, and none is unfinished when the application quits.

import { copyFileSync } from 'node:fs'
import { isRecord } from '../../shared/untrusted.ts'
import { writeJsonAtomicSync } from './atomic-write.ts'
import { readTextFile } from './read-text.ts'
import { notSaved } from './system-errors.ts'

export interface StateFile<State> {
  read(): State
  /**
   * Returns false while the file is damaged or can't be read. The empty state that `read` returns then says nothing
   * about the user's data.
   */
  isWhole(): boolean
  /** Replaces the whole state. Throws an error that the user may read when it can't be stored. */
  write(state: State): void
  /** Stores what `edit` has changed in the state by the time it returns. Throws as `write` does. */
  change<Result>(edit: (state: State) => Result): Result
}

/**
 * Stores a state as a JSON object. `check` turns the stored object, or an empty one while there is no file, into the
 * state. A damaged file also reads as empty, and the first write keeps it beside the new one as `<name>.bad-<ms>`.
 * `mode` sets the permissions of the file, for example 0o600 to close it to other users.
 */
export function stateFile<State extends object>(
  path: () => string,
  check: (stored: Record<string, unknown>) => State,
  mode?: number,
): StateFile<State> {
  return fileOf(path, { isOurs: isRecord, empty: () => ({}), check }, mode)
}

/** Stores a state as a JSON list, but otherwise works like `stateFile`. */
export function listFile<Item>(path: () => string, check: (stored: unknown[]) => Item[]): StateFile<Item[]> {
  return fileOf(path, { isOurs: Array.isArray, empty: () => [], check })
}

interface Form<Stored, State> {
  isOurs(stored: unknown): stored is Stored
  empty(): Stored
  check(stored: Stored): State
}

function fileOf<Stored, State extends object>(
  path: () => string,
  { isOurs, empty, check }: Form<Stored, State>,
  mode?: number,
): StateFile<State> {
  /** Returns null when the file is damaged or can't be read, and an empty state when it is missing. */
  function storedIn(file: string): Stored | null {
    const stored = jsonIn(file)
    if (stored === undefined) return empty()
    if (isOurs(stored)) return stored
    if (stored !== null) complain(file, 'it holds something else')
    return null
  }

  function replace(state: State): void {
    const target = path()
    try {
      refuseAfterFailedRead(target)
      if (storedIn(target) === null) copyFileSync(target, `${target}.bad-${Date.now()}`)
    } catch (error) {
      throw notSaved(target, error)
    }
    writeJsonAtomicSync(target, state, mode)
    complainedAbout.delete(target)
  }

  return {
    read: () => check(storedIn(path()) ?? empty()),
    isWhole: () => storedIn(path()) !== null,
    write: replace,
    change(edit) {
      const state = check(storedIn(path()) ?? empty())
      const result = edit(state)
      replace(state)
      return result
    },
  }
}

/** The error of the last attempt to read a file, by its path. */
const readErrors = new Map<string, unknown>()

/**
 * Throws when the last read has failed. The caller was then given an empty state, and storing it would erase what is in
 * the file.
 */
function refuseAfterFailedRead(path: string): void {
  const error = readErrors.get(path)
  readErrors.delete(path)
  if (error) throw error
}

// Files that were already reported as damaged: some are read many times a minute, and one line in the log is enough.
const complainedAbout = new Set<string>()

/** Returns undefined when the file is missing, and null when it is damaged or can't be read. */
function jsonIn(path: string): unknown {
  readErrors.delete(path)
  try {
    return JSON.parse(readTextFile(path))
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code === 'ENOENT') return undefined
    if (code) readErrors.set(path, error)
    // The message of the JSON parser quotes the file, whose content doesn't belong in the log.
    complain(path, code ?? 'it holds no JSON')
  }
  return null
}

function complain(path: string, why: string): void {
  if (!complainedAbout.has(path)) console.warn(`[state] ${path} is damaged: ${why}`)
  complainedAbout.add(path)
}
