import { existsSync } from 'node:fs'
import { join } from 'node:path'

/** The list of replacements in a record. Its name changes when all of them are done. */
export const UNFINISHED = 'unfinished.json'
export const FINISHED = 'finished.json'

export function isUnfinished(record: string): boolean {
  return existsSync(join(record, UNFINISHED))
}
