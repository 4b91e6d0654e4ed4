// The one store for what modules keep in JSON files. The file is the truth: every read parses it, so an outside edit,
// another account's space and another home folder are seen at once, and no caller holds what another one changes.
// Reading and writing are synchronous: changes can't overlap, and none is under way when the application quits.

import { copyFileSync } from 'node:fs'
import { isRecord } from '../../shared/untrusted.ts'
import { writeJsonAtomicSync } from './atomic-write.ts'
import { readTextFile } from './read-text.ts'
import { notSaved } from './system/system-errors.ts'

export interface StateFile<State> {
  read(): State
  /** False while the file is damaged or can't be read, so that what it reads as says nothing. */
  isWhole(): boolean
  /** Replaces the whole state. Throws a sentence for the user when it can't be stored. */
  write(state: State): void
  /** Stores what `edit` has changed in the state by the time it returns. Throws as `write` does. */
  change<Result>(edit: (state: State) => Result): Result
}

/**
 * `check` makes the state of the object that the file holds, and of an empty one while there is no file. A damaged
 * file reads as empty too; the first write keeps it beside the new one as `<name>.bad-<ms>`. `mode` is for files that
 * only the user may read.
 */
export function stateFile<State extends object>(
  path: () => string,
  check: (stored: Record<string, unknown>) => State,
  mode?: number,
): StateFile<State> {
  return fileOf(path, { isOurs: isRecord, empty: () => ({}), check }, mode)
}

/** As `stateFile`, for a file that holds a list and nothing around it. */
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
  /** Null when the file is damaged or can't be read; a missing one holds nothing yet. */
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

/** Why the system did not let a file be read the last time. */
const readErrors = new Map<string, unknown>()

/** Whoever got nothing from a file that is whole would put its little in the place of all that the user has. */
function refuseAfterFailedRead(path: string): void {
  const error = readErrors.get(path)
  readErrors.delete(path)
  if (error) throw error
}

// Some files are read many times a minute, and the log needs one line about a damaged one.
const complainedAbout = new Set<string>()

/** Undefined when the file is missing, null when it is damaged or can't be read. */
function jsonIn(path: string): unknown {
  readErrors.delete(path)
  try {
    return JSON.parse(readTextFile(path))
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code === 'ENOENT') return undefined
    if (code) readErrors.set(path, error)
    // The parser's own message quotes the file, which may hold what doesn't belong in a log.
    complain(path, code ?? 'it holds no JSON')
  }
  return null
}

function complain(path: string, why: string): void {
  if (!complainedAbout.has(path)) console.warn(`[state] ${path} is damaged: ${why}`)
  complainedAbout.add(path)
}
