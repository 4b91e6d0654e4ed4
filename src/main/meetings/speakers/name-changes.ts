// Remembers what has changed in a meeting when the user gave a speaker another name, so that a wrong name can be taken
// back. Its texts are then as they were before, even if the wrong name also belonged to somebody else.

import { join } from 'node:path'
import { list, record, text } from '../../../shared/untrusted.ts'
import { listFile, type StateFile } from '../../foundation/state-file.ts'
import type { RenamedPage } from '../../knowledge/people-and-projects/entity-page.ts'
import { folderForId } from '../meeting-folders.ts'

export type Rename = (text: string) => string

export interface NameChange {
  from: string
  to: string
  /** The labels of the transcript that have got the new name, each with its name before. */
  labels: Record<string, string>
  /** Each line that now contains the new name, and its text before. */
  lines: [now: string, before: string][]
  /** Corrected spellings for all meetings as they were before, with an empty text for new ones. */
  spellings: Record<string, string>
  /** Whether the new name was not yet in the vocabulary. */
  isNewTerm: boolean
  page: RenamedPage | null
}

const MAX_CHANGES = 20

function changesOf(id: string): StateFile<NameChange[]> {
  return listFile(
    () => join(folderForId(id), 'name-changes.json'),
    (stored) => stored.map(asChange),
  )
}

function asChange(stored: unknown): NameChange {
  const { from, to, labels, lines, spellings, isNewTerm, page } = record(stored)
  return {
    from: text(from),
    to: text(to),
    labels: record(labels) as NameChange['labels'],
    lines: list(lines).map((line) => [text(list(line)[0]), text(list(line)[1])]),
    spellings: record(spellings) as NameChange['spellings'],
    isNewTerm: isNewTerm === true,
    page: (page as RenamedPage | null) ?? null,
  }
}

export function saveNameChange(id: string, change: NameChange): void {
  changesOf(id).change((changes) => {
    changes.push(change)
    changes.splice(0, changes.length - MAX_CHANGES)
  })
}

/** Returns the latest change by which somebody has got the name `to`. */
export function lastNameChange(id: string, to: string, from?: string): NameChange | undefined {
  return changesOf(id)
    .read()
    .findLast((change) => change.to === to && (from === undefined || change.from === from))
}

export function forgetNameChange(id: string, { from, to }: NameChange): void {
  changesOf(id).change((changes) => {
    const at = changes.findLastIndex((change) => change.from === from && change.to === to)
    if (at >= 0) changes.splice(at, 1)
  })
}

/**
 * Returns a function that renames like `rename`, and also adds each line that then contains the name `to`, with its
 * text before, to `lines`.
 */
export function recordingLines(rename: Rename, to: string, lines: NameChange['lines']): Rename {
  return byLine((before) => {
    const now = rename(before)
    if (now.includes(to)) lines.push([now, before])
    return now
  })
}

/**
 * Returns a function that restores the earlier text of each line. `otherwise` changes lines that were written since.
 */
export function linesBefore({ lines }: NameChange, otherwise: Rename): Rename {
  // Two different lines may have become equal. They are restored in their order.
  const left = [...lines]
  return byLine((now) => {
    const isThis = ([line]: [string, string]) => line === now
    const at = left.findIndex(isThis)
    const [known] = at < 0 ? lines.filter(isThis) : left.splice(at, 1)
    return known ? known[1] : otherwise(now)
  })
}

function byLine(change: Rename): Rename {
  return (text) => text.split('\n').map(change).join('\n')
}
