// The rows that a file of the conversation has, put right and joined with what has changed here.

import type { BotMessage } from '../../shared/contract/bot-chat.ts'
import { list, record, text } from '../../shared/untrusted.ts'
import { presentPath } from './attachments.ts'
import { asRow } from './stored-rows.ts'

/** The rows as they have to be here: the file may be from another computer or an earlier version. */
export function asPresent(stored: BotMessage[]): BotMessage[] {
  return withUniqueStamps(stored.map(withPresentFiles))
}

/** Returns the rows of another program (`theirs`) with what has changed here, which is the step from `before` to `now`. */
export function withChanges(theirs: BotMessage[], before: BotMessage[], now: BotMessage[]): BotMessage[] {
  const [known, present] = [before, now].map((rows) => new Map(rows.map((row) => [row.ts, row])))
  const kept = theirs.flatMap((row) => {
    const own = present!.get(row.ts)
    if (!own) return known!.has(row.ts) ? [] : [row]
    return own === known!.get(row.ts) ? [row] : [own]
  })
  const stamps = new Set(theirs.map(({ ts }) => ts))
  return [...kept, ...now.filter(({ ts }) => !known!.has(ts) && !stamps.has(ts))]
}

function withPresentFiles(row: BotMessage): BotMessage {
  const files = list(row.files).map(record)
  const moved = files.map((file) => ({ ...file, path: presentPath(text(file.path)) }))
  const isMoved = moved.some(({ path }, place) => path !== text(files[place]!.path))
  return isMoved ? asRow({ ...row, files: moved as BotMessage['files'] }) : row
}

/** The paths of the copies of all files attached to these rows. */
export function attachmentsOf(rows: readonly BotMessage[]): string[] {
  return rows.flatMap(({ files }) => list(files).map((file) => text(record(file).path)))
}

/**
 * Returns the stamp itself, or the next one that no row has. A new row may get an earlier stamp than the rows above it:
 * otherwise one row from a clock that was wrong would give all later rows a wrong time.
 */
export function freeStamp(ts: number, taken: ReadonlySet<number>): number {
  let free = ts
  while (taken.has(free)) free++
  return free
}

/** Rows are found by their stamp, but earlier versions could give two rows the same one. */
function withUniqueStamps(rows: BotMessage[]): BotMessage[] {
  const taken = new Set<number>()
  return rows.map((row) => {
    const ts = freeStamp(row.ts, taken)
    taken.add(ts)
    return ts === row.ts ? row : asRow({ ...row, ts })
  })
}
