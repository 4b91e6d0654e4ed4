// What new names of speakers have changed in a meeting, so that a wrong one can be taken back: then its texts are as they were,
// also where the wrong name was that of somebody else.

import { join } from 'node:path'
import { list, record, text } from '../../../shared/untrusted.ts'
import { listFile, type StateFile } from '../../foundation/state-file.ts'
import type { RenamedPage } from '../../knowledge/entity-page.ts'
import { folderForId } from '../meeting-folders.ts'

export type Rename = (text: string) => string

export interface NameChange {
  from: string
  to: string
  /** The labels of the transcript that have got the name, with those that they had. */
  labels: Record<string, string>
  /** Each line that has the new name, and how it read before. */
  lines: [now: string, before: string][]
  /** Corrections that hold in all meetings, as they were before; with an empty text for new ones. */
  spellings: Record<string, string>
  /** The vocabulary did not know the new name. */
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

export function keepNameChange(id: string, change: NameChange): void {
  changesOf(id).change((changes) => {
    changes.push(change)
    changes.splice(0, changes.length - MAX_CHANGES)
  })
}

/** The last one by which somebody has got a name. */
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

/** Notes the lines that have the name `to` once a text was renamed. */
export function notingLines(rename: Rename, to: string, lines: NameChange['lines']): Rename {
  return byLine((before) => {
    const now = rename(before)
    if (now.includes(to)) lines.push([now, before])
    return now
  })
}

/** Makes of each line what it was. `otherwise` is for lines that were written since. */
export function linesBefore({ lines }: NameChange, otherwise: Rename): Rename {
  // Two lines may have become the same one: they come back in their order.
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
