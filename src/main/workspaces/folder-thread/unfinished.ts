import { existsSync } from 'node:fs'
import { join } from 'node:path'

/** The list of replacements in a record. Its name changes when all of them are done, and again when they have been taken back. */
export const UNFINISHED = 'unfinished.json'
export const FINISHED = 'finished.json'
export const TAKEN_BACK = 'taken-back.json'
/** Some could not be taken back. The user was told that the copies are in the record. */
export const LEFT = 'left.json'

export function isUnfinished(record: string): boolean {
  return existsSync(join(record, UNFINISHED))
}

/** Whether a record has the only copies of files that were not put back yet, or could not be. */
export function holdsOnlyCopies(record: string): boolean {
  return isUnfinished(record) || existsSync(join(record, LEFT))
}

export function isFinished(record: string): boolean {
  return existsSync(join(record, FINISHED))
}
