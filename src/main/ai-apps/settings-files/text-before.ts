// Remembers what the settings of another application were like before they got Ombrel's entry, so that the same bytes come back when
// it is taken out. Only the place that has changed is stored, since the settings may contain passwords.

import { createHash } from 'node:crypto'
import { flag, number, rowsIn, text } from '../../../shared/untrusted.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { tryOrLog } from '../../foundation/try-or-log.ts'

interface Trace {
  /** Identifies the text with the entry. */
  digest: string
  /** Where that text differs from the one before, and how long the new part is. */
  at: number
  length: number
  /** What stood there before. */
  before: string
  /** The table of tool servers was made for the entry. */
  isTableOwn: boolean
  /** The whole file was made for the entry. */
  isFileOwn: boolean
}

const traces = stateFile(
  () => dataPath('ai-apps.json'),
  (stored): Record<string, Trace> =>
    rowsIn(stored, ({ digest, at, length, before, isTableOwn, isFileOwn }) => ({
      digest: text(digest),
      at: number(at),
      length: number(length),
      before: text(before),
      isTableOwn: flag(isTableOwn),
      isFileOwn: flag(isFileOwn),
    })),
  0o600,
)

/** `earlier` is null if there was no file. */
export function rememberBefore(
  path: string,
  earlier: string | null,
  after: string,
  isTableOwn: boolean,
): void {
  const before = earlier ?? ''
  const shorter = Math.min(before.length, after.length)
  let at = 0
  while (at < shorter && before[at] === after[at]) at++
  let same = 0
  while (same < shorter - at && before.at(-1 - same) === after.at(-1 - same)) same++
  const trace = {
    digest: digestOf(after),
    at,
    length: after.length - same - at,
    before: before.slice(at, before.length - same),
    isTableOwn,
    isFileOwn: earlier === null,
  }
  change((all) => {
    all[path] = trace
  })
}

/** Returns the text from before the entry. It is null if the file has changed since then, or if nothing is known of it. */
export function textBefore(path: string, current: string): string | null {
  const trace = traces.read()[path]
  if (trace?.digest !== digestOf(current)) return null
  return current.slice(0, trace.at) + trace.before + current.slice(trace.at + trace.length)
}

/** Whether the file was made for the entry, and is still as it was then. */
export function isFileOwn(path: string, current: string): boolean {
  const trace = traces.read()[path]
  return trace?.digest === digestOf(current) && trace.isFileOwn
}

export function isTableOwn(path: string): boolean {
  return traces.read()[path]?.isTableOwn ?? false
}

export function forgetBefore(path: string): void {
  if (path in traces.read()) change((all) => void delete all[path])
}

/** A failure is ignored. Then an empty table may stay behind. */
function change(edit: (all: Record<string, Trace>) => void): void {
  tryOrLog('[agents] earlier settings are not remembered', () => traces.change(edit))
}

const digestOf = (content: string) => createHash('sha256').update(content).digest('hex')
