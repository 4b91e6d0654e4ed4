import { readFileSync } from 'node:fs'
import type { PagePlace } from '../../shared/contract/wiki.ts'
import { resolveWikiPath } from './wikis.ts'

/**
 * Returns the whole text of a page, or null when the file is missing or can't be read. Accented letters are single
 * characters in the result, even if the file stores them as two, as Macs do.
 */
export function pageText({ wiki, relPath }: PagePlace): string | null {
  return readPageText(resolveWikiPath(wiki, relPath))
}

export function readPageText(path: string): string | null {
  try {
    return readFileSync(path, 'utf8').normalize('NFC')
  } catch {
    return null
  }
}
